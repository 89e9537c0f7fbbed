-- Recomputes all columns that triggers fill. Only changed rows are written, since rewriting all works of a large
-- catalogue would take minutes.
create trigger zz_unchanged before update on works for each row execute function suppress_redundant_updates_trigger();
--> statement-breakpoint
create trigger zz_unchanged before update on user_books for each row execute function suppress_redundant_updates_trigger();
--> statement-breakpoint
update works set cover_id = cover_id;
--> statement-breakpoint
select credit_works(array_agg(id)), number_works(array_agg(id)) from works;
--> statement-breakpoint
update user_books set status = status, page_count = page_count;
--> statement-breakpoint
select sum_seconds(array_agg(id)), count_pages(array_agg(id)), mark_newest(array_agg(user_id), array_agg(work_id))
from user_books;
--> statement-breakpoint
update reviews set warnings = warnings where warnings <> '[]' and warned_work is null;
--> statement-breakpoint
delete from work_ratings;
--> statement-breakpoint
select rate_works(array_agg(user_id), array_agg(work_id))
from (select user_id, work_id from user_books union all select user_id, work_id from quick_ratings) rated;
--> statement-breakpoint
drop trigger zz_unchanged on works;
--> statement-breakpoint
drop trigger zz_unchanged on user_books;

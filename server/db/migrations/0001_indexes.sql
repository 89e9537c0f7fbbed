-- Databases made before this file had these indexes already.
CREATE INDEX IF NOT EXISTS "authors_surname" ON "authors" USING btree (regexp_replace("key", '^.* ', ''));--> statement-breakpoint
CREATE INDEX IF NOT EXISTS "works_tags" ON "works" USING gin ("tags");--> statement-breakpoint
CREATE INDEX IF NOT EXISTS "user_books_begun" ON "user_books" USING btree ("user_id","started_from_tbr_on") WHERE "user_books"."started_from_tbr_on" is not null;--> statement-breakpoint
CREATE INDEX IF NOT EXISTS "works_of_genres" ON "works" ("genres","id") INCLUDE ("languages","cover_file");--> statement-breakpoint

-- Counts are lost with a crash of the database, and cost no wait for the disk.
ALTER TABLE "call_counts" SET UNLOGGED;--> statement-breakpoint

-- Their functions carry no mark yet by which they could be told from an operator's own.
drop function if exists search_key, search_text, instant, book_level, set_book_level, shelf_book_changed,
  shelf_levels_changed, mark_newest, rate_works, readings_came_or_went, readings_changed, work_rated,
  erasure_changed, sum_seconds_read, set_work_cover, credit_works, works_credited, author_renamed, editions_changed,
  account_blocked cascade;

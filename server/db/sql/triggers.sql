-- Triggers that compute columns from others, so that no code can forget to update them. fill.sql recomputes them all.

-- The visibility of a reading: the strictest level of all its shelves. Custom shelves count for all readings of a work,
-- so a reread of a hidden book is hidden, too.
create or replace function book_level(book user_books) returns text
language sql stable as $$
  select case when book.private then 'private' else strictest(array_agg(level)) end
  from (
    select coalesce(
      case book.status when 'read' then read_level when 'tbr' then tbr_level when 'dnf' then dnf_level
        else reading_level end,
      shelves_visibility) as level
    from reader_settings where user_id = book.user_id
    union all
    select coalesce(custom_shelves.level, shelves_visibility)
    from user_books readings join shelf_books on user_book_id = readings.id
      join custom_shelves on custom_shelves.id = shelf_id join reader_settings on reader_settings.user_id = book.user_id
    where readings.user_id = book.user_id and readings.work_id = book.work_id
  ) shelves
$$;
--> statement-breakpoint
create or replace function set_book_level() returns trigger language plpgsql as $$
begin
  new.level := book_level(new);
  return new;
end $$;
--> statement-breakpoint
create or replace trigger book_level before insert or update of status, private on user_books
for each row execute function set_book_level();
--> statement-breakpoint

create or replace function shelf_books_changed() returns trigger language plpgsql as $$
begin
  update user_books set level = book_level(user_books)
  where (user_id, work_id) in (select user_id, work_id from user_books where id in (select user_book_id from changed))
    and level <> book_level(user_books);
  return null;
end $$;
--> statement-breakpoint
create or replace trigger shelf_books_came after insert on shelf_books
referencing new table as changed for each statement execute function shelf_books_changed();
--> statement-breakpoint
create or replace trigger shelf_books_went after delete on shelf_books
referencing old table as changed for each statement execute function shelf_books_changed();
--> statement-breakpoint

create or replace function shelf_levels_changed() returns trigger language plpgsql as $$
begin
  update user_books set level = book_level(user_books)
  where user_id = new.user_id and level <> book_level(user_books);
  return null;
end $$;
--> statement-breakpoint
create or replace trigger shelf_level_changed after update of level on custom_shelves
for each row when (old.level is distinct from new.level) execute function shelf_levels_changed();
--> statement-breakpoint
create or replace trigger shelf_levels_changed
after update of shelves_visibility, read_level, reading_level, tbr_level, dnf_level on reader_settings
for each row execute function shelf_levels_changed();
--> statement-breakpoint

-- Copies data of the work that statistics need for thousands of books. The work is locked, since a simultaneous change
-- of it wouldn't see the new reading and couldn't update it.
create or replace function set_work_facts() returns trigger language plpgsql as $$
begin
  select coalesce(new.page_count, pages), genres[1], author_refs -> 0 ->> 'id'
  into new.total_pages, new.main_genre, new.first_author from works where id = new.work_id for share;
  -- If the book had no page count until now, convert its progress from a percentage to a page.
  if new.progress_page = 0 and new.percent > 0 then
    new.progress_page := coalesce(round(new.total_pages * new.percent / 100), 0);
  end if;
  if new.page_before = 0 and new.percent_before > 0 then
    new.page_before := coalesce(round(new.total_pages * new.percent_before / 100), 0);
  end if;
  return new;
end $$;
--> statement-breakpoint
create or replace trigger work_facts before insert or update of work_id, page_count on user_books
for each row execute function set_work_facts();
--> statement-breakpoint
create or replace function work_facts_changed() returns trigger language plpgsql as $$
begin
  update user_books set page_count = page_count where work_id = new.id;
  return null;
end $$;
--> statement-breakpoint
create or replace trigger work_facts_changed after update of pages, genres, author_refs on works
for each row when ((old.pages, old.genres[1], old.author_refs -> 0 ->> 'id')
  is distinct from (new.pages, new.genres[1], new.author_refs -> 0 ->> 'id'))
execute function work_facts_changed();
--> statement-breakpoint

-- Keeps the title under which the reader added the work, and copies it to rereads.
create or replace function set_copy_title() returns trigger language plpgsql as $$
begin
  new.title := coalesce((
    select title from user_books where user_id = new.user_id and work_id = new.work_id
    order by reread_index desc limit 1
  ), (
    select case when new.title is null
      then title_in(locale_of(new.user_id), titles, works.title)
      else copy_title(new.title, titles, works.title) end
    from works where works.id = new.work_id
  ));
  return new;
end $$;
--> statement-breakpoint
create or replace trigger copy_title before insert on user_books
for each row execute function set_copy_title();
--> statement-breakpoint

-- Imports add thousands of readings, so these functions run once per statement. They use `execute`, which plans the
-- query each time: a cached plan for a small library would be very slow for a large one.
create or replace function mark_newest(readers uuid[], works uuid[]) returns void language plpgsql as $$
begin
  execute $query$
    update user_books set newest = not newest
    from (select distinct reader, work from unnest($1, $2) as given (reader, work)) given cross join lateral (
      select max(reread_index) as latest from user_books where user_id = reader and work_id = work) readings
    where user_id = reader and work_id = work and newest <> (reread_index = latest)
  $query$ using readers, works;
end $$;
--> statement-breakpoint
create or replace function rate_works(readers uuid[], works uuid[]) returns void language plpgsql as $$
begin
  execute $query$
    delete from work_ratings using unnest($1, $2) as given (reader, work) where work_id = work and user_id = reader
  $query$ using readers, works;
  execute $query$
    insert into work_ratings (user_id, work_id, rating, counts)
    select reader, work, rated.rating, is_for_others(rated.level) and users.erasure_at is null
    from (select distinct reader, work from unnest($1, $2) as given (reader, work)) given
      join users on users.id = reader
      cross join lateral (
        select rating, case
            when visibility is null or reviews.imported and reviews.text = '' then level
            else strictest(array[level, visibility, (select reviews_visibility from reader_settings where user_id = reader)])
          end as level, reread_index
        from user_books left join reviews on user_book_id = user_books.id
        where user_id = reader and work_id = work and rating is not null
        union all
        select rating, coalesce(
          (select level from user_books where user_id = reader and work_id = work and newest), 'everyone'), -1
        from quick_ratings where user_id = reader and work_id = work
        order by reread_index desc limit 1
      ) rated
  $query$ using readers, works;
end $$;
--> statement-breakpoint

create or replace function readings_came_or_went() returns trigger language plpgsql as $$
declare
  readers uuid[] := array(select user_id from changed);
  works uuid[] := array(select work_id from changed);
begin
  perform mark_newest(readers, works);
  perform rate_works(readers, works);
  return null;
end $$;
--> statement-breakpoint
create or replace trigger readings_came after insert on user_books
referencing new table as changed for each statement execute function readings_came_or_went();
--> statement-breakpoint
create or replace trigger readings_went after delete on user_books
referencing old table as changed for each statement execute function readings_came_or_went();
--> statement-breakpoint

create or replace function readings_changed() returns trigger language plpgsql as $$
declare
  readers uuid[];
  works uuid[];
begin
  select array_agg(user_id), array_agg(work_id) into readers, works from (
    select user_id, work_id, id, rating, newest, is_for_others(level) from after
    except select user_id, work_id, id, rating, newest, is_for_others(level) from before
  ) changed;
  if readers is not null then perform rate_works(readers, works); end if;
  return null;
end $$;
--> statement-breakpoint
create or replace trigger readings_changed after update on user_books
referencing old table as before new table as after for each statement execute function readings_changed();
--> statement-breakpoint

-- The rating of a private review is private, too. Reviews are only deleted with their reading, so deletions need no trigger.
create or replace function reviews_changed() returns trigger language plpgsql as $$
begin
  perform rate_works(array_agg(user_id), array_agg(work_id)) from user_books
  where id in (select user_book_id from changed) and rating is not null;
  return null;
end $$;
--> statement-breakpoint
create or replace trigger reviews_came after insert on reviews
referencing new table as changed for each statement execute function reviews_changed();
--> statement-breakpoint
create or replace trigger reviews_changed after update on reviews
referencing new table as changed for each statement execute function reviews_changed();
--> statement-breakpoint
create or replace function reviews_level_changed() returns trigger language plpgsql as $$
begin
  perform rate_works(array_agg(user_id), array_agg(work_id)) from user_books
  where user_id = new.user_id and rating is not null and id in (select user_book_id from reviews);
  return null;
end $$;
--> statement-breakpoint
create or replace trigger reviews_level_changed after update of reviews_visibility on reader_settings
for each row when (old.reviews_visibility <> new.reviews_visibility) execute function reviews_level_changed();
--> statement-breakpoint

create or replace function work_rated() returns trigger language plpgsql as $$
begin
  perform rate_works(array[coalesce(new.user_id, old.user_id)], array[coalesce(new.work_id, old.work_id)]);
  return null;
end $$;
--> statement-breakpoint
create or replace trigger work_rated after insert or delete or update on quick_ratings
for each row execute function work_rated();
--> statement-breakpoint

create or replace function erasure_changed() returns trigger language plpgsql as $$
begin
  perform rate_works(array_agg(user_id), array_agg(work_id)) from work_ratings where user_id = new.id;
  return null;
end $$;
--> statement-breakpoint
create or replace trigger erasure_changed after update of erasure_at on users
for each row execute function erasure_changed();
--> statement-breakpoint

-- These triggers run once per statement, too, since imports add thousands of rows.
create or replace function sum_seconds(books uuid[]) returns void language sql as $$
  update user_books set seconds_read = (
    select coalesce(sum(seconds), 0) from reading_log where user_book_id = user_books.id)
  where id = any(books)
$$;
--> statement-breakpoint
create or replace function reading_logged() returns trigger language plpgsql as $$
declare
  books uuid[] := array(select distinct user_book_id from changed);
begin
  perform sum_seconds(books);
  perform count_pages(books);
  return null;
end $$;
--> statement-breakpoint

-- Counts each page of a reading once, on the earliest day that reached it, in whatever order the entries arrive.
--
-- A position before the previous one is a correction: the pages after it weren't read. But if the next position is
-- again at least as far as before, it was a typo and is ignored. Entries without a position only have a reading time.
-- If a book was finished on a day with reading time, it was read to its end on that day.
--
-- The first position in an imported book that was already started only shows how far the reader was until then, unless
-- it was entered with a reading time.
--
-- Books without a page count have percentages, which are converted to pages as soon as the page count is known.
create or replace function count_pages(books uuid[]) returns void language sql as $$
  with said as (
    select log.id, user_book_id, day, at, placed_at, total_pages is not null or saved_percent is null as in_pages,
      case when placed_at is null then null
        when total_pages is null then coalesce(saved_percent, saved_page)
        else greatest(saved_page, round(saved_percent * total_pages / 100)) end as place,
      case when status = 'read' and finished_on = day and sum(seconds) over (partition by user_book_id, day) >= 30
        then progress_page end as last_page,
      imported and started_from_tbr_on is null and seconds = 0 as may_be_older
    from reading_log log join user_books on user_books.id = user_book_id
    where user_book_id = any(books)
  ),
  judged as (
    select *, coalesce(place < lag(place) over given and lead(place) over given >= lag(place) over given, false) as is_slip,
      may_be_older and place is not null and row_number() over given = 1 as is_older
    from said
    window given as (partition by user_book_id, in_pages, place is null order by placed_at, place)
  ),
  put_right as (
    select *, case when not is_slip then min(place) filter (where not is_slip) over (
      partition by user_book_id, in_pages, place is null order by placed_at, place
      rows between current row and unbounded following) end as reached
    from judged
  ),
  counted as (
    select id, case when in_pages then reached end as end_page,
      case when is_older then 0
        else greatest(0, greatest(reached, last_page) - coalesce(max(greatest(reached, last_page)) over earlier, 0)) end as grown,
      in_pages
    from put_right
    window earlier as (partition by user_book_id, in_pages order by is_older desc, day, at, id
      rows between unbounded preceding and 1 preceding)
  )
  update reading_log set end_page = counted.end_page, pages = case when in_pages then grown else 0 end, progressed = grown > 0
  from counted
  where reading_log.id = counted.id and (reading_log.end_page, reading_log.pages, reading_log.progressed)
    is distinct from (counted.end_page::int, case when in_pages then grown else 0 end, grown > 0);

  -- The reading speed uses entries with both time and pages, including the part of a session before midnight. Sessions
  -- of less than a minute are left out, since they were probably only started to enter a page. An entry from page 0 on
  -- with over three pages a minute is left out, too, since most were probably read before using Ruvo.
  update user_books set seconds_per_page = pace.seconds_per_page
  from unnest(books) as book cross join lateral (
    select (sum(seconds + earlier_seconds)::float / sum(pages))::real as seconds_per_page from reading_log
    where user_book_id = book and seconds + earlier_seconds >= 60 and pages > 0
      and (pages < end_page or seconds + earlier_seconds >= pages * 20)
  ) pace
  where id = book and user_books.seconds_per_page is distinct from pace.seconds_per_page
$$;
--> statement-breakpoint

-- `pg_trigger_depth() = 0` skips the updates that count_pages itself makes.
create or replace trigger reading_logged_insert after insert on reading_log referencing new table as changed
for each statement when (pg_trigger_depth() = 0) execute function reading_logged();
--> statement-breakpoint
create or replace trigger reading_logged_update after update on reading_log referencing new table as changed
for each statement when (pg_trigger_depth() = 0) execute function reading_logged();
--> statement-breakpoint
create or replace trigger reading_logged_delete after delete on reading_log referencing old table as changed
for each statement when (pg_trigger_depth() = 0) execute function reading_logged();
--> statement-breakpoint
create or replace function pages_changed() returns trigger language plpgsql as $$
begin
  perform count_pages(array[new.id]);
  return null;
end $$;
--> statement-breakpoint
create or replace trigger pages_changed
after update of page_count, status, finished_on, progress_page, started_from_tbr_on on user_books
for each row when (old.total_pages is distinct from new.total_pages
  or old.started_from_tbr_on is distinct from new.started_from_tbr_on or 'read' in (old.status, new.status)
  and (old.status, old.finished_on, old.progress_page) is distinct from (new.status, new.finished_on, new.progress_page))
execute function pages_changed();
--> statement-breakpoint

create or replace function set_work_cover() returns trigger language plpgsql as $$
begin
  select file, tint into new.cover_file, new.cover_tint from pictures where id = new.cover_id;
  return new;
end $$;
--> statement-breakpoint
create or replace trigger work_cover before insert or update of cover_id on works
for each row execute function set_work_cover();
--> statement-breakpoint

create or replace function credit_works(changed_works uuid[]) returns void language sql as $$
  update works set author_refs = credits.refs, byline = credits.names
  from (
    select changed.id, string_agg(authors.name, ', ' order by place) as names,
      coalesce(json_agg(json_build_object('id', authors.id, 'name', authors.name) order by place)
        filter (where authors.id is not null), '[]') as refs
    from unnest(changed_works) as changed (id) left join work_authors on work_id = changed.id
      left join authors on authors.id = author_id
    group by changed.id
  ) credits
  where works.id = credits.id
$$;
--> statement-breakpoint
create or replace function works_credited() returns trigger language plpgsql as $$
begin
  perform credit_works(array(select distinct work_id from changed));
  return null;
end $$;
--> statement-breakpoint
create or replace trigger works_credited_insert after insert on work_authors
referencing new table as changed for each statement execute function works_credited();
--> statement-breakpoint
create or replace trigger works_credited_update after update on work_authors
referencing new table as changed for each statement execute function works_credited();
--> statement-breakpoint
create or replace trigger works_credited_delete after delete on work_authors
referencing old table as changed for each statement execute function works_credited();
--> statement-breakpoint
create or replace function author_renamed() returns trigger language plpgsql as $$
begin
  perform credit_works(array(select work_id from work_authors where author_id = new.id));
  return null;
end $$;
--> statement-breakpoint
create or replace trigger author_renamed after update of name on authors
for each row execute function author_renamed();
--> statement-breakpoint

-- Updates the text that searches match. It contains all spellings of the authors.
create or replace function set_search_text() returns trigger language plpgsql as $$
declare
  writers uuid[] := array(select (ref ->> 'id')::uuid from json_array_elements(new.author_refs) as ref);
begin
  new.title_key := search_key(new.title);
  new.search_text := search_text(
    new.series,
    new.title || array(select value from jsonb_each_text(new.titles)) || new.other_titles,
    array(select ref ->> 'name' from json_array_elements(new.author_refs) as ref)
      || array(select key from author_spellings where author_id = any(writers) order by key));
  return new;
end $$;
--> statement-breakpoint
create or replace trigger search_text before insert or update of title, titles, other_titles, series, author_refs on works
for each row execute function set_search_text();
--> statement-breakpoint
create or replace function authors_spelled() returns trigger language plpgsql as $$
begin
  perform credit_works(array(select distinct work_id from work_authors join changed using (author_id)));
  return null;
end $$;
--> statement-breakpoint
create or replace trigger authors_spelled after insert on author_spellings
referencing new table as changed for each statement execute function authors_spelled();
--> statement-breakpoint

create or replace function number_works(changed_works uuid[]) returns void language sql as $$
  update works set isbn = (
    select coalesce(isbn13, isbn10) from editions where work_id = works.id and coalesce(isbn13, isbn10) is not null
    order by typed, isbn13 is null, year desc nulls last, id limit 1)
  where id = any(changed_works)
$$;
--> statement-breakpoint
create or replace function editions_changed() returns trigger language plpgsql as $$
begin
  perform number_works(array(select distinct work_id from changed));
  return null;
end $$;
--> statement-breakpoint
create or replace trigger editions_changed_insert after insert on editions
referencing new table as changed for each statement execute function editions_changed();
--> statement-breakpoint
create or replace trigger editions_changed_update after update on editions
referencing new table as changed for each statement execute function editions_changed();
--> statement-breakpoint
create or replace trigger editions_changed_delete after delete on editions
referencing old table as changed for each statement execute function editions_changed();
--> statement-breakpoint

-- When an operator blocks an account by hand, its sessions and the event streams on all servers end.
create or replace function account_blocked() returns trigger language plpgsql as $$
begin
  perform pg_notify('ruvo_news', json_build_object('kind', 'signedOut', 'sessions', json_build_array(id))::text)
  from sessions where user_id = new.id;
  delete from sessions where user_id = new.id;
  return null;
end $$;
--> statement-breakpoint
create or replace trigger account_blocked after update of blocked_at on users
for each row when (new.blocked_at is not null) execute function account_blocked();
--> statement-breakpoint

create or replace function set_warned_work() returns trigger language plpgsql as $$
begin
  new.warned_work := case when new.warnings <> '[]' then (select work_id from user_books where id = new.user_book_id) end;
  return new;
end $$;
--> statement-breakpoint
create or replace trigger warned_work before insert or update of warnings on reviews
for each row execute function set_warned_work();

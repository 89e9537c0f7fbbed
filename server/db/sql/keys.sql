-- Writes anew, for rows that come from another PostgreSQL, what `search_key` makes of them: its dictionary may know other
-- accents, and the starter catalogue would add a book with them once more.
update works set title_key = search_key(title) where title_key <> search_key(title);
--> statement-breakpoint
-- An author whose new key is somebody else's keeps the old one.
update authors set key = renewed.key
from (
  select distinct on (author_key(name)) id, author_key(name) as key from authors
  where author_key(name) not in ('', key) order by author_key(name), id
) renewed
where authors.id = renewed.id and not exists (select from authors other where other.key = renewed.key);
--> statement-breakpoint
-- Search finds a work by its old keys, too: not all titles that they were made of are known. Texts in plain ASCII, which
-- have as many bytes as letters, are written alike everywhere.
update works set
  search_text = missing.titles || overlay(search_text placing '~' || missing.names from strpos(search_text, '~') for 1)
from (
  select works.id,
    coalesce(string_agg(distinct '| ' || key || ' ', '')
      filter (where not is_name and search_text not like '%| ' || key || ' |%'), '') as titles,
    coalesce(string_agg(distinct ' ' || key || ' ~', '')
      filter (where is_name and search_text not like '%~ ' || key || ' ~%'), '') as names
  from works
    cross join lateral (
      select title as text, false as is_name
      union all select value, false from jsonb_each_text(titles)
      union all select name, true from work_authors join authors on authors.id = author_id where work_id = works.id
    ) texts
    cross join search_key(text) as key
  where octet_length(text) > length(text) and key <> '' group by works.id
) missing
where works.id = missing.id and missing.titles || missing.names <> '';

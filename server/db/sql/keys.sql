-- Writes anew, for rows that come from another PostgreSQL, what `search_key` makes of them and no trigger keeps: its
-- dictionary may know other accents, and the starter catalogue would add an author once more.
--
-- An author whose new key is somebody else's keeps the old one.
update authors set key = renewed.key
from (
  select distinct on (author_key(name)) id, author_key(name) as key from authors
  where author_key(name) not in ('', key) order by author_key(name), id
) renewed
where authors.id = renewed.id and not exists (select from authors other where other.key = renewed.key);

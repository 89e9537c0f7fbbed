-- Recomputes the keys of authors after a restore. Another PostgreSQL version may have removed other accents, and the
-- starter catalogue would then add the same authors again.
--
-- If another author already has the new key, the old one stays.
update authors set key = renewed.key
from (
  select distinct on (author_key(name)) id, author_key(name) as key from authors
  where author_key(name) not in ('', key) order by author_key(name), id
) renewed
where authors.id = renewed.id and not exists (select from authors other where other.key = renewed.key);

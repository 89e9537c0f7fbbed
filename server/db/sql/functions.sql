-- Applied before the migrations, again whenever this file changes.

create extension if not exists pg_trgm;
--> statement-breakpoint
create extension if not exists unaccent;
--> statement-breakpoint

-- A text as search compares it: lower case, without accents and punctuation, one space between words.
-- The dictionary is named, so that the function may call itself immutable and stand in an index.
create or replace function search_key(value text) returns text
language sql immutable parallel safe as $$
  select trim(regexp_replace(
    lower(public.unaccent('public.unaccent'::regdictionary, replace(replace(value, '''', ''), '’', ''))),
    '[^[:alnum:]]+', ' ', 'g'))
$$;
--> statement-breakpoint

-- The one form of every moment in an answer: 2025-06-30T12:34:56.000Z
create or replace function instant(value timestamptz) returns text
language sql stable parallel safe as $$
  select to_char(value at time zone 'UTC', 'YYYY-MM-DD"T"HH24:MI:SS.MS"Z"')
$$;

-- Normalises a text for searches: lower case, no accents or punctuation, one space between words.
-- With an explicit dictionary, `unaccent` always returns the same, so the function can be immutable.
create or replace function search_key(value text) returns text
language sql immutable parallel safe as $$
  select trim(regexp_replace(
    lower(public.unaccent('public.unaccent'::regdictionary, replace(replace(value, '''', ''), '’', ''))),
    '[^[:alnum:]]+', ' ', 'g'))
$$;
--> statement-breakpoint

-- The key that identifies an author: the normalised name, or its emoji if it has no letters. Names that only consist of
-- punctuation have an empty key.
create or replace function author_key(name text) returns text
language sql immutable parallel safe as $$
  select coalesce(nullif(search_key(name), ''),
    regexp_replace(name, '[^\u2600-\u27BF\u2B50-\u2B55\U0001F000-\U0001FAFF]+', '', 'g'))
$$;
--> statement-breakpoint

-- The key of an author by any known spelling: Fjodor Dostojewski is Fyodor Dostoevsky.
create or replace function known_author(given text) returns text
language sql stable as $$
  select coalesce((
    select authors.key from author_spellings join authors on authors.id = author_id
    where author_spellings.key = author_key(given)), author_key(given))
$$;
--> statement-breakpoint

-- Words after an apostrophe, each with a space before it: ` etranger` for L'Étranger, which is one word in search_key.
create or replace function elided_words(texts text[]) returns text
language sql immutable parallel safe as $$
  select coalesce(string_agg(distinct ' ' || key, ''), '')
  from unnest(texts) as value
    cross join regexp_matches(value, '[^\s][''’]([^\s''’]{3,})', 'g') as match
    cross join search_key(match[1]) as key
  where key <> ''
$$;
--> statement-breakpoint

-- The text that searches match: ` series | title | other title |~ author ~ other author ~`, normalised, and the elided
-- words. The marks show where titles and names start and end, and each word has a space before it.
create or replace function search_text(series text[], titles text[], names text[]) returns text
language sql immutable parallel safe as $$
  select case series when '{}' then ''
      else ' ' || search_key(array_to_string(series, ' ')) || elided_words(series) || ' ' end
    || '|' || coalesce(string_agg(distinct ' ' || key || ' |', '') filter (where not is_name and key <> ''), '')
    || '~' || coalesce(string_agg(' ' || key || ' ~', '') filter (where is_name and key <> ''), '')
    || elided_words(titles || names)
  from (
    select search_key(title) as key, false as is_name from unnest(titles) as title
    union all select search_key(name), true from unnest(names) as name
  ) keys
$$;
--> statement-breakpoint

-- Whether a visibility level lets anybody but the owner see something.
create or replace function is_for_others(level text) returns boolean
language sql immutable parallel safe as $$
  select level in ('everyone', 'friends')
$$;
--> statement-breakpoint

-- The language that a reader has chosen, or else that of their device. This function uses plpgsql because it caches the
-- query plan. An SQL function would be inlined and planned again with each query.
create or replace function locale_of(reader uuid) returns text
language plpgsql stable parallel safe as $$
begin
  return (
    select coalesce(locale, device_locale) from users left join reader_settings on user_id = users.id
    where users.id = reader);
end $$;
--> statement-breakpoint

-- The covers that a reader has chosen. In a shared bookcase, everybody sees the photos of its owner. Every page with
-- books needs this function and the next, so both use plpgsql to cache their plans.
create or replace function covers_chosen_by(reader uuid, owner uuid)
returns table (work_id uuid, picture_id uuid, file text, tint text, kind text)
language plpgsql stable parallel safe as $$
begin
  return query
    select distinct on (choices.work_id) choices.work_id, picture.id, picture.file, picture.tint, picture.kind
    from cover_choices choices
      left join editions on editions.id = choices.edition_id
      left join pictures picture on picture.id
        = case choices.choice when 'photo' then choices.photo_id when 'edition' then editions.cover_id end
    where choices.user_id = reader and choices.choice <> 'work' or choices.user_id = owner and choices.choice = 'photo'
    order by choices.work_id, choices.user_id = owner desc nulls last;
end $$;
--> statement-breakpoint

-- The covers that a reader has reported and doesn't want to see again.
create or replace function covers_hidden_from(reader uuid) returns uuid[]
language plpgsql stable parallel safe as $$
begin
  return array(select picture_id from cover_reports where user_id = reader and plain and closed_at is null);
end $$;
--> statement-breakpoint

-- The title of a work for readers of a language. Takes single columns, since passing the whole row would be slower.
create or replace function title_in(locale text, titles jsonb, main_title text) returns text
language sql immutable parallel safe as $$
  select coalesce(titles ->> locale, titles ->> 'en', main_title)
$$;
--> statement-breakpoint

-- All words of a text, each with a space before it, including `etranger` for L'Étranger.
create or replace function words_of(value text) returns text
language sql immutable parallel safe as $$
  select ' ' || search_key(value || ' ' || translate(value, '''’', '  '))
$$;
--> statement-breakpoint

-- Whether a search names a series, such as Narnia, because several titles by one author contain it. This function and
-- the next use plpgsql to cache their plans, too.
create or replace function names_series(search text, results uuid[]) returns boolean
language plpgsql stable parallel safe as $$
begin
  return exists (
    select from works where id = any(results) and split_part(search_text, '~', 1) like '%|% ' || search || '%'
    group by byline having count(*) > 1);
end $$;
--> statement-breakpoint

-- The title of a search result that isn't in the reader's library. This is the title in their language, unless one in
-- another language contains the searched words or is clearly more similar. For a series, it is always the former.
create or replace function found_title(search text, is_series boolean, shown text, titles jsonb, byline text) returns text
language plpgsql immutable parallel safe as $$
declare
  words text[] := string_to_array('% ' || replace(search, ' ', '%,% ') || '%', ',');
begin
  if is_series or words_of(concat(shown, ' ', byline)) like all(words) then
    return shown;
  end if;
  if words_of(concat(titles, ' ', byline)) like all(words) then
    return coalesce((
      select value from jsonb_each_text(titles) where words_of(concat(value, ' ', byline)) like all(words)
      order by key <> 'en', value limit 1), shown);
  end if;
  return (
    select value from (select shown as value, 0.2 as ahead union all select value, 0 from jsonb_each_text(titles)) known
    order by ahead + word_similarity(search, words_of(concat(value, ' ', byline))) desc, value = titles ->> 'en' desc limit 1);
end $$;
--> statement-breakpoint

create or replace function without_subtitle(title text) returns text
language sql immutable parallel safe as $$
  select regexp_replace(title, '(\s*[:;(]|\.\s|\s[–—-]\s|,? or,? ).*$', '')
$$;
--> statement-breakpoint

-- The title to store for a reader's copy. If the given title only differs from a title of the work in spelling or a
-- subtitle, this is the work's title. If several match, an exact match comes first, so accents decide the language.
create or replace function copy_title(given text, titles jsonb, main_title text) returns text
language sql immutable parallel safe as $$
  select coalesce((
    select known from (
      select main_title as known union select value from jsonb_each_text(titles)
    ) all_titles cross join lateral (
      select known = given as is_same, lower(known) = lower(given) as reads_same,
        search_key(known) = search_key(given) as sounds_same
    ) compared
    where is_same or sounds_same or search_key(without_subtitle(known)) = search_key(given)
      or search_key(known) = search_key(without_subtitle(given))
    order by is_same desc, reads_same desc, sounds_same desc, known limit 1), given)
$$;
--> statement-breakpoint

-- The strictest of several visibility levels. Unknown levels count as private.
create or replace function strictest(levels text[]) returns text
language sql immutable parallel safe as $$
  select case when levels <@ '{everyone}' then 'everyone' when levels <@ '{everyone,friends}' then 'friends'
    else 'private' end
$$;
--> statement-breakpoint

-- Whether others may see what a review says about a work, such as its warnings.
create or replace function review_counts(book_level text, visibility text, reviews_visibility text, erasure_at timestamptz)
returns boolean language sql immutable parallel safe as $$
  select is_for_others(book_level) and is_for_others(strictest(array[visibility, reviews_visibility])) and erasure_at is null
$$;
--> statement-breakpoint

-- The topics that a reader wants to be warned of, or null. This function and the next cache their plans, too.
create or replace function topics_avoided_by(reader uuid) returns text[]
language plpgsql stable parallel safe as $$
begin
  return (
    select nullif(avoid_topics, '{}') from reader_settings where user_id = reader and (warn_on_add or mark_in_search));
end $$;
--> statement-breakpoint

-- The chosen topics that reviews of a work warn of, in the same order, or null. The function is strict, so PostgreSQL
-- doesn't call it if no topics are chosen.
create or replace function warned_topics(work uuid, chosen text[]) returns json
language plpgsql stable strict parallel safe as $$
begin
  return (
    select json_agg(topic order by array_position(chosen, topic)) from (
      select distinct topic
      from reviews join user_books on user_books.id = user_book_id join users on users.id = user_books.user_id
        join reader_settings on reader_settings.user_id = users.id
        cross join json_to_recordset(warnings::json) as warning (topic text)
      where warned_work = work and topic = any(chosen)
        and review_counts(level, visibility, reviews_visibility, erasure_at)
    ) named);
end $$;
--> statement-breakpoint

-- The format of all timestamps in responses: 2025-06-30T12:34:56.000Z
create or replace function instant(value timestamptz) returns text
language sql stable parallel safe as $$
  select to_char(value at time zone 'UTC', 'YYYY-MM-DD"T"HH24:MI:SS.MS"Z"')
$$;

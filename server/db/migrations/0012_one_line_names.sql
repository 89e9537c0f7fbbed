-- Names and titles are one line, without signs that nobody sees, as contract/oneLine.ts takes them in.
CREATE FUNCTION one_line(value text) RETURNS text LANGUAGE sql IMMUTABLE AS $$
  SELECT trim(regexp_replace(
    regexp_replace(value, '[\u00AD\u061C\u180E\u200B\u200E\u200F\u202A-\u202E\u2060-\u206F\uFEFF\uFFF9-\uFFFB]', '', 'g'),
    '[\u0001-\u0020\u007F-\u00A0\u1680\u2000-\u200A\u2028\u2029\u202F\u205F\u3000]+', ' ', 'g'))
$$;--> statement-breakpoint
UPDATE "users" SET "display_name" = coalesce(nullif(one_line("display_name"), ''), "username")
WHERE "display_name" <> one_line("display_name");--> statement-breakpoint
UPDATE "clubs" SET "name" = coalesce(nullif(one_line("name"), ''), '–') WHERE "name" <> one_line("name");--> statement-breakpoint
UPDATE "custom_shelves" SET "name" = coalesce(nullif(one_line("name"), ''), '–') WHERE "name" <> one_line("name");--> statement-breakpoint
UPDATE "works" SET "title" = coalesce(nullif(one_line("title"), ''), '–') WHERE "title" <> one_line("title");--> statement-breakpoint
UPDATE "authors" SET "name" = coalesce(nullif(one_line("name"), ''), '–') WHERE "name" <> one_line("name");--> statement-breakpoint
-- Books of imports that are under way come into the catalogue later.
UPDATE "import_rows" SET "row" = "row" || jsonb_build_object('title', one_line("row" ->> 'title'), 'authors', (
  SELECT coalesce(jsonb_agg(one_line(name) ORDER BY place), '[]')
  FROM jsonb_array_elements_text("row" -> 'authors') WITH ORDINALITY AS names (name, place)))
WHERE "state" <> 'added';--> statement-breakpoint
DROP FUNCTION one_line(text);

ALTER TABLE "works" ALTER COLUMN "title_key" SET DEFAULT '';--> statement-breakpoint
ALTER TABLE "works" ALTER COLUMN "search_text" SET DEFAULT '';--> statement-breakpoint
ALTER TABLE "works" ADD COLUMN "other_titles" text[] DEFAULT '{}' NOT NULL;--> statement-breakpoint
-- Titles that only search knew stay as it has written them, ...
UPDATE "works" SET "other_titles" = told."titles" FROM (
  SELECT "id", array(
    SELECT unnest(string_to_array(btrim(split_part("search_text", '~', 1), '| '), ' | '))
    EXCEPT SELECT "title_key"
    EXCEPT SELECT trim(regexp_replace(
      lower(public.unaccent('public.unaccent'::regdictionary, translate(value, '''’', ''))), '[^[:alnum:]]+', ' ', 'g'))
    FROM jsonb_each_text("works"."titles")) AS "titles"
  FROM "works"
) told
WHERE "works"."id" = told."id" AND told."titles" <> '{}';
--> statement-breakpoint
-- ... and the starter catalogue comes once more, to bring its own as they are printed.
DELETE FROM "applied_scripts" WHERE "name" = 'starter catalogue';

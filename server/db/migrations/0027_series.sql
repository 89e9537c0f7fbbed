ALTER TABLE "works" ADD COLUMN "series" text[] DEFAULT '{}' NOT NULL;--> statement-breakpoint
-- Earlier versions cut the name if it has brackets: "Harbour (2011), #1" was stored as "2011), #1".
UPDATE "works" SET "series" = "imported"."names" FROM (
  SELECT "work_id", array_agg(DISTINCT "name") AS "names"
  FROM "import_rows"
    CROSS JOIN unnest(string_to_array("row" ->> 'series', ';')) AS "part"
    CROSS JOIN trim(regexp_replace("part", ',?\s*#\s*[\d.][^#]*$', '')) AS "name"
  WHERE "state" = 'added' AND "work_id" IS NOT NULL AND "row" ->> 'series' !~ '^[^(]*\)' AND "name" <> ''
  GROUP BY "work_id"
) "imported"
WHERE "works"."id" = "imported"."work_id";

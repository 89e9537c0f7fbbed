ALTER TABLE "editions" ADD COLUMN "typed" boolean DEFAULT false NOT NULL;--> statement-breakpoint
ALTER TABLE "works" ADD COLUMN "titles" jsonb DEFAULT '{}'::jsonb NOT NULL;--> statement-breakpoint
ALTER TABLE "user_books" ADD COLUMN "title" text;
--> statement-breakpoint
-- Imported books get back the titles that their files had. The others get theirs with the catalogue's, which come later.
UPDATE "user_books" SET "title" = told."title" FROM (
  SELECT DISTINCT ON ("user_id", "work_id") "user_id", "work_id", "row" ->> 'title' AS "title"
  FROM "import_rows" JOIN "import_jobs" ON "import_jobs"."id" = "job_id"
  WHERE "state" = 'added' AND "work_id" IS NOT NULL AND "row" ->> 'title' <> ''
  ORDER BY "user_id", "work_id", "created_at", "place"
) told
WHERE "user_books"."user_id" = told."user_id" AND "user_books"."work_id" = told."work_id" AND EXISTS (
  SELECT FROM "user_books" imported WHERE imported."user_id" = told."user_id" AND imported."work_id" = told."work_id"
    AND imported."imported");
--> statement-breakpoint
-- Who told of a number wasn't noted: readers gave pages with it, or made a work that nobody else knows.
UPDATE "editions" SET "typed" = true FROM "works"
WHERE "works"."id" = "work_id" AND "editions"."outside_key" IS NULL AND "publisher" IS NULL
  AND ("editions"."pages" IS NOT NULL OR "works"."outside_key" IS NULL);

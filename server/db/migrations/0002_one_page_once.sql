ALTER TABLE "reading_log" ALTER COLUMN "pages" SET DEFAULT 0;--> statement-breakpoint
ALTER TABLE "reading_log" ALTER COLUMN "end_page" DROP DEFAULT;--> statement-breakpoint
ALTER TABLE "reading_log" ALTER COLUMN "end_page" DROP NOT NULL;--> statement-breakpoint
ALTER TABLE "reading_log" ADD COLUMN "percent" double precision;--> statement-breakpoint
ALTER TABLE "reading_log" ADD COLUMN "saved_page" integer;--> statement-breakpoint
ALTER TABLE "reading_log" ADD COLUMN "saved_percent" double precision;--> statement-breakpoint
ALTER TABLE "reading_log" ADD COLUMN "progressed" boolean DEFAULT false NOT NULL;--> statement-breakpoint
-- A session that began and ended on one page said nothing of its end. None came further than where its book stands now:
-- pages that were put back used to stay in the log.
UPDATE "reading_log" SET
  "saved_page" = CASE WHEN "timed" THEN "end_page" END,
  "end_page" = CASE WHEN "end_page" <> "start_page" THEN least("end_page", "progress_page") END
FROM "user_books" WHERE "user_books"."id" = "user_book_id";

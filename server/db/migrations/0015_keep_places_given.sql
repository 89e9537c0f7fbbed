ALTER TABLE "reading_log" ADD COLUMN "placed_at" timestamp (3) with time zone;--> statement-breakpoint
-- These entries have been put right already: in the order of their places none of them puts another back.
UPDATE "reading_log" SET "saved_page" = coalesce("end_page", "saved_page"), "saved_percent" = "percent", "placed_at" = "since"
FROM (
  SELECT "id", max("created_at") OVER (PARTITION BY "user_book_id" ORDER BY "end_page", "percent") AS "since"
  FROM "reading_log" WHERE coalesce("end_page", "percent") IS NOT NULL
) "placed"
WHERE "reading_log"."id" = "placed"."id";--> statement-breakpoint
ALTER TABLE "reading_log" DROP COLUMN "percent";--> statement-breakpoint
ALTER TABLE "reading_log" DROP COLUMN "page_before";--> statement-breakpoint
ALTER TABLE "reading_log" DROP COLUMN "percent_before";--> statement-breakpoint
ALTER TABLE "reading_log" DROP COLUMN "lowered_at";

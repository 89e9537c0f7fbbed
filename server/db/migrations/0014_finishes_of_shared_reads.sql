ALTER TABLE "user_books" ADD COLUMN "marked_read_at" timestamp (3) with time zone;--> statement-breakpoint
ALTER TABLE "group_reads" ADD COLUMN "fellow_until" timestamp (3) with time zone;--> statement-breakpoint
ALTER TABLE "read_members" ADD COLUMN "finish_taken_back" boolean DEFAULT false NOT NULL;--> statement-breakpoint
-- Nobody noted when a book was marked as read. Where it had been begun before, that was later than anything else that day.
UPDATE "user_books" SET "marked_read_at" = ("finished_on" + 2)::timestamp AT TIME ZONE 'UTC'
WHERE "status" = 'read' AND ("seconds_read" > 0 OR "page_before" > 0 OR "percent_before" > 0);

ALTER TABLE "user_books" ADD COLUMN "gave_up_at" timestamp (3) with time zone;--> statement-breakpoint
-- The last change is as near as we know.
UPDATE "user_books" SET "gave_up_at" = "updated_at" WHERE "status" = 'dnf';

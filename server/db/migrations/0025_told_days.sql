ALTER TABLE "user_books" ADD COLUMN "told_days" date[] DEFAULT '{}' NOT NULL;--> statement-breakpoint
UPDATE "user_books" SET "told_days" = array["finished_on"] WHERE "imported" AND "finished_on" IS NOT NULL;

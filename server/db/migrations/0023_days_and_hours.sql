DROP INDEX "reading_log_day";--> statement-breakpoint
ALTER TABLE "reading_log" ADD COLUMN "hour" integer;--> statement-breakpoint
ALTER TABLE "reading_log" ADD COLUMN "part_of" uuid;--> statement-breakpoint
ALTER TABLE "reading_log" ADD COLUMN "earlier_seconds" integer DEFAULT 0 NOT NULL;--> statement-breakpoint
ALTER TABLE "user_books" ADD COLUMN "seconds_per_page" real;--> statement-breakpoint
-- Where these sessions were read nobody noted: most likely where their readers are now.
UPDATE "reading_log" SET "hour" = date_part('hour', "at" AT TIME ZONE "time_zone")
FROM "users" WHERE "users"."id" = "user_id" AND "timed";--> statement-breakpoint
CREATE INDEX "reading_log_day" ON "reading_log" USING btree ("user_id","day","seconds","timed","hour","earlier_seconds");

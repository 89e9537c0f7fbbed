ALTER TABLE "reading_log" ADD COLUMN "page_before" integer;--> statement-breakpoint
ALTER TABLE "reading_log" ADD COLUMN "percent_before" double precision;--> statement-breakpoint
ALTER TABLE "reading_log" ADD COLUMN "lowered_at" timestamp (3) with time zone;
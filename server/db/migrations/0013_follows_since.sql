-- Whoever follows somebody already has done so long enough.
ALTER TABLE "author_follows" ADD COLUMN "notify_since" timestamp (3) with time zone DEFAULT '1970-01-01 00:00Z' NOT NULL;--> statement-breakpoint
ALTER TABLE "author_follows" ALTER COLUMN "notify_since" DROP DEFAULT;

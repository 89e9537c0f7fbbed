DROP INDEX "works_short_key";--> statement-breakpoint
ALTER TABLE "works" DROP COLUMN "short_key";
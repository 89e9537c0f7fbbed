ALTER TABLE "reviews" ADD COLUMN "warned_work" uuid;--> statement-breakpoint
CREATE INDEX "reviews_warned" ON "reviews" USING btree ("warned_work") WHERE "reviews"."warned_work" is not null;
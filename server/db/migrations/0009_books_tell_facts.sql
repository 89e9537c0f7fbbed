DROP INDEX "work_ratings_user";--> statement-breakpoint
DROP INDEX "reading_log_day";--> statement-breakpoint
DROP INDEX "user_books_readers";--> statement-breakpoint
ALTER TABLE "user_books" ADD COLUMN "total_pages" integer;--> statement-breakpoint
ALTER TABLE "user_books" ADD COLUMN "main_genre" text;--> statement-breakpoint
ALTER TABLE "user_books" ADD COLUMN "first_author" uuid;--> statement-breakpoint
CREATE INDEX "work_ratings_work" ON "work_ratings" USING btree ("work_id","rating") WHERE "work_ratings"."counts";--> statement-breakpoint
CREATE INDEX "work_ratings_user" ON "work_ratings" USING btree ("user_id","work_id","rating","counts");--> statement-breakpoint
CREATE INDEX "reading_log_day" ON "reading_log" USING btree ("user_id","day","seconds","timed","at");--> statement-breakpoint
CREATE INDEX "user_books_readers" ON "user_books" USING btree ("work_id","user_id") WHERE "user_books"."newest" and "user_books"."level" <> 'private';
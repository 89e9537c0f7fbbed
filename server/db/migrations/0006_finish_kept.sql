ALTER TABLE "read_members" ADD COLUMN "finished_on" date;--> statement-breakpoint
-- Who had finished a book before leaving it has read it with the others.
UPDATE "read_members" SET "finished_on" = (
  SELECT min("user_books"."finished_on") FROM "user_books"
    JOIN "group_reads" ON "group_reads"."work_id" = "user_books"."work_id"
    JOIN "users" ON "users"."id" = "user_books"."user_id"
  WHERE "group_reads"."id" = "read_members"."read_id" AND "user_books"."user_id" = "read_members"."user_id"
    AND "user_books"."status" = 'read' AND "user_books"."finished_on"
      BETWEEN ("joined_at" AT TIME ZONE "users"."time_zone")::date AND ("left_at" AT TIME ZONE "users"."time_zone")::date)
WHERE "status" = 'left' AND "joined_at" IS NOT NULL;

-- What is new waits in a list before it joins the index. Left to grow, it made the planner read the whole catalogue for
-- every mistyped search, until the night's tidying.
ALTER INDEX "works_search" SET (gin_pending_list_limit = 256);--> statement-breakpoint
SELECT gin_clean_pending_list('works_search');

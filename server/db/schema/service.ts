import { integer, pgTable, primaryKey, text } from 'drizzle-orm/pg-core'
import { instant } from './columns'

/** Requests per time window, for rate limits. All servers on a database share them. */
export const callCounts = pgTable('call_counts', {
  key: text('key').notNull(),
  window: instant('window').notNull(),
  calls: integer('calls').notNull(),
}, table => [primaryKey({ columns: [table.key, table.window] })])

/** The last run of each scheduled job, so that only one of several servers runs it. */
export const jobRuns = pgTable('job_runs', {
  name: text('name').primaryKey(),
  ranAt: instant('ran_at').notNull(),
})

/** Secrets that the server generates itself, such as the key that signs links in emails. */
export const secrets = pgTable('secrets', {
  name: text('name').primaryKey(),
  value: text('value').notNull(),
})

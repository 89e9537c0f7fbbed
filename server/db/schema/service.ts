import { integer, pgTable, primaryKey, text } from 'drizzle-orm/pg-core'
import { instant } from './columns'

/** Calls counted in a window of time, seen by every server on the database. */
export const callCounts = pgTable('call_counts', {
  key: text('key').notNull(),
  window: instant('window').notNull(),
  calls: integer('calls').notNull(),
}, table => [primaryKey({ columns: [table.key, table.window] })])

/** When scheduled work last ran, so that several servers do it once. */
export const jobRuns = pgTable('job_runs', {
  name: text('name').primaryKey(),
  ranAt: instant('ran_at').notNull(),
})

/** Secrets that the server makes for itself at its first start, such as the one that signs links in mails. */
export const secrets = pgTable('secrets', {
  name: text('name').primaryKey(),
  value: text('value').notNull(),
})

import { sql } from 'drizzle-orm'
import { eraseAccounts } from './account/erasure'
import { deleteExpiredSessions } from './account/loginSessions'
import { deleteExpiredResets } from './account/passwordReset'
import { shutDownBackgroundWork, runInBackground } from './background'
import { lookUpCoversOnShelves } from './books/outsideCatalogue/lookUp'
import { ago, dayLength, hour, minute, now } from './clock'
import { firstRow, type Db } from './db'
import { checkpointWal, vacuumTables } from './db/maintenance'
import { rankBestsellers } from './discover/bestsellers'
import { deleteOldCallCounts } from './http/limits'
import { resumeImports } from './imports/matchInBackground'
import { describeError } from './log'
import { sendNewsMails } from './notices/news'
import { sendReminders } from './notices/reminders'
import { deleteOldNotices } from './notices/send'
import type { Services } from './services'

interface Job {
  name: string
  every: number
  run: (services: Services) => Promise<unknown>
}

/** Scheduled work. Of several servers on one database, one does each turn. */
const jobs: Job[] = [
  { name: 'erase accounts', every: hour, run: eraseAccounts },
  { name: 'go on with imports', every: minute, run: resumeImports },
  { name: 'rank bestsellers', every: hour, run: rankBestsellers },
  { name: 'look up covers', every: minute, run: lookUpCoversOnShelves },
  { name: 'forget old counts', every: hour, run: deleteOldCallCounts },
  { name: 'forget old password links', every: hour, run: deleteExpiredResets },
  { name: 'forget old sessions', every: dayLength, run: deleteExpiredSessions },
  { name: 'forget old notices', every: dayLength, run: deleteOldNotices },
  { name: 'send reminders', every: minute, run: sendReminders },
  { name: 'send news', every: 10 * minute, run: sendNewsMails },
  { name: 'tidy tables', every: dayLength, run: vacuumTables },
  { name: 'shorten the log', every: minute, run: checkpointWal },
]

/** Two looks a minute apart may be a little less than that apart by the clock. */
const tolerance = 10_000

export async function runDueJobs(services: Services) {
  for (const job of jobs) {
    if (!await takeTurn(services.db, job)) continue
    // While the mail service is away, everything else goes on.
    await job.run(services).catch((error: unknown) => console.error(describeError(error)))
  }
}

async function takeTurn(db: Db, { name, every }: Job): Promise<boolean> {
  const taken = await firstRow(db, sql`
    insert into job_runs (name, ran_at) values (${name}, ${now().toISOString()})
    on conflict (name) do update set ran_at = excluded.ran_at
      where job_runs.ran_at <= ${ago(every - tolerance).toISOString()}
    returning name`)
  return taken !== undefined
}

/** Looks every minute for work that is due. Returns what stops it. */
export function startJobs(services: Services): () => Promise<void> {
  const look = () => runInBackground(() => runDueJobs(services))
  const timer = setInterval(look, minute)
  look()
  return async () => {
    clearInterval(timer)
    await shutDownBackgroundWork()
  }
}

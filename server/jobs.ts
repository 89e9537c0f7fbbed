import { sql } from 'drizzle-orm'
import { eraseAccounts } from './account/erasure'
import { deleteExpiredSessions } from './account/loginSessions'
import { deleteExpiredResets } from './account/passwordReset'
import { shutDownBackgroundWork, runInBackground } from './background'
import { lookUpCoversOnShelves } from './books/outsideCatalogue/lookUp'
import { ago, dayMs, hourMs, minuteMs, now } from './clock'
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
  intervalMs: number
  run: (services: Services) => Promise<unknown>
}

/** Scheduled work. If several servers share a database, only one does each run. Names are stored, so keep them. */
const jobs: Job[] = [
  { name: 'erase accounts', intervalMs: hourMs, run: eraseAccounts },
  { name: 'go on with imports', intervalMs: minuteMs, run: resumeImports },
  { name: 'rank bestsellers', intervalMs: hourMs, run: rankBestsellers },
  { name: 'look up covers', intervalMs: minuteMs, run: lookUpCoversOnShelves },
  { name: 'forget old counts', intervalMs: hourMs, run: deleteOldCallCounts },
  { name: 'forget old password links', intervalMs: hourMs, run: deleteExpiredResets },
  { name: 'forget old sessions', intervalMs: dayMs, run: deleteExpiredSessions },
  { name: 'forget old notices', intervalMs: dayMs, run: deleteOldNotices },
  { name: 'send reminders', intervalMs: minuteMs, run: sendReminders },
  { name: 'send news', intervalMs: 10 * minuteMs, run: sendNewsMails },
  { name: 'tidy tables', intervalMs: dayMs, run: vacuumTables },
  { name: 'shorten the log', intervalMs: minuteMs, run: checkpointWal },
]

/** Timers can fire slightly early, so a job may start this much before its interval has passed. */
const toleranceMs = 10_000

export async function runDueJobs(services: Services) {
  for (const job of jobs) {
    if (!await claimRun(services.db, job)) continue
    // If one job fails, such as when the mail server is down, run the others anyway.
    await job.run(services).catch((error: unknown) => console.error(describeError(error)))
  }
}

async function claimRun(db: Db, { name, intervalMs }: Job): Promise<boolean> {
  const claimed = await firstRow(db, sql`
    insert into job_runs (name, ran_at) values (${name}, ${now().toISOString()})
    on conflict (name) do update set ran_at = excluded.ran_at
      where job_runs.ran_at <= ${ago(intervalMs - toleranceMs).toISOString()}
    returning name`)
  return claimed !== undefined
}

/** Starts due jobs every minute. The returned function stops this and waits for running jobs. */
export function startJobs(services: Services): () => Promise<void> {
  const startDueJobs = () => runInBackground(() => runDueJobs(services))
  const timer = setInterval(startDueJobs, minuteMs)
  startDueJobs()
  return async () => {
    clearInterval(timer)
    await shutDownBackgroundWork()
  }
}

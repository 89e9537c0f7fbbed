import { setTimeout as wait } from 'node:timers/promises'
import { sql } from 'drizzle-orm'
import { shutdownSignal } from '../../background'
import { now } from '../../clock'
import { firstRow, type Db } from '../../db'
import { limitConcurrency } from '../../limitConcurrency'
import type { CatalogueContext } from './client'

/** Fetches pictures, a few at a time, so that a long list of books doesn't overrun their host. */
export const queueDownload = limitConcurrency(6)

// The outside catalogue answers so many questions a second and no more, from all readers and servers together.

interface Waiting { begin: () => void, leave: () => void }

/** Those who wait for their turn: questions of readers come before all others. */
const awaited: Waiting[] = []
const others: Waiting[] = []
let isHandingOut = false

/**
 * Waits until a question may be asked, or throws as soon as `signal` is at its end. Who is back with a question that
 * was refused comes first.
 */
export function waitForRequestSlot(
  { db, config, isAwaited, hasPriority }: CatalogueContext, signal: AbortSignal, isBack: boolean,
): Promise<void> {
  const line = isAwaited || hasPriority ? awaited : others
  return new Promise((resolve, reject) => {
    const settle = (settled: () => void) => () => {
      signal.removeEventListener('abort', waiting.leave)
      if (line.includes(waiting)) line.splice(line.indexOf(waiting), 1)
      settled()
    }
    const waiting = { begin: settle(resolve), leave: settle(() => reject(new Error('There was no turn in time.'))) }
    if (isBack) line.unshift(waiting)
    else line.push(waiting)
    signal.addEventListener('abort', waiting.leave)
    if (signal.aborted) waiting.leave()
    if (!isHandingOut) void handOutTurns(db, config.cataloguePauseMs)
  })
}

async function handOutTurns(db: Db, pause: number) {
  isHandingOut = true
  try {
    while (awaited.length || others.length) {
      await wait(await untilNextTurn(db, pause), null, { signal: shutdownSignal })
      const next = awaited[0] ?? others[0]
      next?.begin()
    }
  } catch {
    // The server ends.
    rejectWaitingRequests()
  } finally {
    isHandingOut = false
  }
}

/** Nobody who waits now gets a turn. */
export function rejectWaitingRequests() {
  for (const { leave } of [...awaited, ...others]) leave()
}

const lastTurn = 'outside catalogue asked'

async function untilNextTurn(db: Db, pause: number): Promise<number> {
  const turn = await firstRow<{ wait: number }>(db, sql`
    insert into job_runs (name, ran_at) values (${lastTurn}, ${now().toISOString()})
    on conflict (name) do update set ran_at = greatest(job_runs.ran_at + ${`${pause} ms`}::interval, excluded.ran_at)
    returning extract(epoch from ran_at - ${now().toISOString()}::timestamptz)::float * 1000 as wait`)
  return turn?.wait ?? 0
}

/** The outside catalogue has had enough for a while. */
export async function pauseRequests(db: Db, milliseconds: number) {
  await db.execute(sql`
    update job_runs set ran_at = greatest(ran_at, ${new Date(now().getTime() + milliseconds).toISOString()})
    where name = ${lastTurn}`)
}

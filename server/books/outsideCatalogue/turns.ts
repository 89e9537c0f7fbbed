import { setTimeout as wait } from 'node:timers/promises'
import { sql } from 'drizzle-orm'
import { lastMoment } from '../../background'
import { now } from '../../clock'
import { firstRow, type Db } from '../../db'
import { turns } from '../../turns'
import type { Asking } from './client'

/** Fetches pictures, a few at a time, so that a long list of books doesn't overrun their host. */
export const inTurn = turns(6)

// The outside catalogue answers so many questions a second and no more, from all readers and servers together.

interface Waiting { begin: () => void, leave: () => void }

/** Those who wait for their turn: questions of readers come before all others. */
const awaited: Waiting[] = []
const others: Waiting[] = []
let isHandingOut = false

/**
 * Waits until a question may be asked, or throws as soon as `patience` is at its end. Who is back with a question that
 * was refused comes first.
 */
export function takeTurn(
  { db, config, isAwaited, isHopedFor }: Asking, patience: AbortSignal, isBack: boolean,
): Promise<void> {
  const line = isAwaited || isHopedFor ? awaited : others
  return new Promise((resolve, reject) => {
    const settle = (settled: () => void) => () => {
      patience.removeEventListener('abort', waiting.leave)
      if (line.includes(waiting)) line.splice(line.indexOf(waiting), 1)
      settled()
    }
    const waiting = { begin: settle(resolve), leave: settle(() => reject(new Error('There was no turn in time.'))) }
    if (isBack) line.unshift(waiting)
    else line.push(waiting)
    patience.addEventListener('abort', waiting.leave)
    if (patience.aborted) waiting.leave()
    if (!isHandingOut) void handOutTurns(db, config.cataloguePause)
  })
}

async function handOutTurns(db: Db, pause: number) {
  isHandingOut = true
  try {
    while (awaited.length || others.length) {
      await wait(await untilNextTurn(db, pause), null, { signal: lastMoment })
      const next = awaited[0] ?? others[0]
      next?.begin()
    }
  } catch {
    // The server ends.
    endTurns()
  } finally {
    isHandingOut = false
  }
}

/** Nobody who waits now gets a turn. */
export function endTurns() {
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
export async function holdTurns(db: Db, milliseconds: number) {
  await db.execute(sql`
    update job_runs set ran_at = greatest(ran_at, ${new Date(now().getTime() + milliseconds).toISOString()})
    where name = ${lastTurn}`)
}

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

/** Those who wait for their turn: questions of readers come before all others. */
const awaited: (() => void)[] = []
const others: (() => void)[] = []
let isHandingOut = false

/** Waits until a question may be asked, or throws as soon as `patience` is at its end. */
export function takeTurn({ db, config, isAwaited, isHopedFor }: Asking, patience: AbortSignal): Promise<void> {
  const line = isAwaited || isHopedFor ? awaited : others
  return new Promise((resolve, reject) => {
    const leave = () => {
      line.splice(line.indexOf(begin), 1)
      reject(patience.reason as Error)
    }
    const begin = () => {
      patience.removeEventListener('abort', leave)
      resolve()
    }
    line.push(begin)
    patience.addEventListener('abort', leave, { once: true })
    if (patience.aborted) leave()
    if (!isHandingOut) void handOutTurns(db, config.cataloguePause)
  })
}

async function handOutTurns(db: Db, pause: number) {
  isHandingOut = true
  try {
    while (awaited.length || others.length) {
      await wait(await untilNextTurn(db, pause), null, { signal: lastMoment })
      const begin = awaited.shift() ?? others.shift()
      begin?.()
    }
  } catch {
    // The server ends. Whoever still waits finds that out by asking.
    for (const begin of [...awaited.splice(0), ...others.splice(0)]) begin()
  } finally {
    isHandingOut = false
  }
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

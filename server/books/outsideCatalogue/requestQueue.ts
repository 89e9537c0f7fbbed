import { setTimeout as wait } from 'node:timers/promises'
import { sql } from 'drizzle-orm'
import { shutdownSignal } from '../../background'
import { now } from '../../clock'
import { firstRow, type Db } from '../../db'
import { limitConcurrency } from '../../limitConcurrency'
import type { CatalogueContext } from './client'

/** Downloads only a few pictures at a time, so that a long list of books doesn't overload their host. */
export const queueDownload = limitConcurrency(6)

// The outside catalogue limits the requests per second. All readers and servers share this limit.

interface WaitingRequest { leaveQueueAndStart: () => void, reject: () => void }

const priorityQueue: WaitingRequest[] = []
const backgroundQueue: WaitingRequest[] = []
let isProcessing = false

/** Waits until the request may be sent. Throws as soon as `signal` aborts. A retry goes to the front of its queue. */
export function waitForRequestSlot(context: CatalogueContext, signal: AbortSignal, isRetry: boolean): Promise<void> {
  const queue = context.isAwaited || context.hasPriority ? priorityQueue : backgroundQueue
  return new Promise((resolve, reject) => {
    const leaveQueue = () => {
      signal.removeEventListener('abort', request.reject)
      if (queue.includes(request)) queue.splice(queue.indexOf(request), 1)
    }
    const request: WaitingRequest = {
      leaveQueueAndStart: () => {
        leaveQueue()
        resolve()
      },
      reject: () => {
        leaveQueue()
        reject(new Error('The request had to wait for too long.'))
      },
    }
    if (isRetry) queue.unshift(request)
    else queue.push(request)
    signal.addEventListener('abort', request.reject)
    if (signal.aborted) request.reject()
    if (!isProcessing) void processQueues(context.db, context.config.cataloguePauseMs)
  })
}

async function processQueues(db: Db, pauseMs: number) {
  isProcessing = true
  try {
    while (priorityQueue.length || backgroundQueue.length) {
      const delayMs = await reserveNextSlot(db, pauseMs)
      await wait(delayMs, null, { signal: shutdownSignal })
      const nextRequest = priorityQueue[0] ?? backgroundQueue[0]
      nextRequest?.leaveQueueAndStart()
    }
  } catch {
    // The server is shutting down, or the database has failed.
    rejectWaitingRequests()
  } finally {
    isProcessing = false
  }
}

export function rejectWaitingRequests() {
  for (const { reject } of [...priorityQueue, ...backgroundQueue]) reject()
}

const lastSlotJobName = 'outside catalogue asked'

/** Reserves the next time at which any server may send a request. Returns the milliseconds until then. */
async function reserveNextSlot(db: Db, pauseMs: number): Promise<number> {
  const slot = await firstRow<{ wait: number }>(db, sql`
    insert into job_runs (name, ran_at) values (${lastSlotJobName}, ${now().toISOString()})
    on conflict (name) do update set ran_at = greatest(job_runs.ran_at + ${`${pauseMs} ms`}::interval, excluded.ran_at)
    returning extract(epoch from ran_at - ${now().toISOString()}::timestamptz)::float * 1000 as wait`)
  return slot?.wait ?? 0
}

/** Delays all further requests after the rate limit was exceeded. */
export async function pauseRequests(db: Db, pauseMs: number) {
  await db.execute(sql`
    update job_runs set ran_at = greatest(ran_at, ${new Date(now().getTime() + pauseMs).toISOString()})
    where name = ${lastSlotJobName}`)
}

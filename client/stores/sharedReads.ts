import { defineStore } from 'pinia'
import type { Calls } from '@contract/calls'
import type { GroupRead, Id } from '@contract/records'
import { ApiError } from '@/core/api'
import { call } from '@/core/call'
import { dayKey } from '@/utils/dates/days'
import { booksChanged, personBlocked } from './events'
import { serverRecords } from './serverRecord'

/** Shared reads. The page of a shared read and its conversations use the same record. */
export const useSharedReadsStore = defineStore('groupReads', () => {
  const reads = serverRecords((id: Id) => call('GET /social/reads/:id', { params: { id }, query: { today: dayKey() } }))
  booksChanged.on(reads.invalidate)
  personBlocked.on(reads.clear)

  /** Always sends a request, because others make progress, too. The cached record stays visible meanwhile. */
  async function load(id: Id): Promise<GroupRead> {
    try {
      return await reads.refetch(id)
    } catch (error) {
      if (error instanceof ApiError && error.code === 'not_found') reads.forget(id)
      throw error
    }
  }

  /** Invites friends to a buddy read, and starts the book in the reader's library. */
  async function start(plan: Calls['POST /social/buddy-reads']['body']) {
    const started = await call('POST /social/buddy-reads', { body: plan })
    void booksChanged.trigger()
    return started
  }

  /** Accepts an invitation or joins a club's shared read. The server also adds the book to the library. */
  async function join(id: Id) {
    await call('POST /social/reads/:id/accept', { params: { id }, query: { today: dayKey() } })
    void booksChanged.trigger()
  }

  /** Declines an invitation or leaves a shared read. The book and its progress stay in the library. */
  const leave = (id: Id) => call('POST /social/reads/:id/decline', { params: { id } })

  return { reads: reads.values, load, start, join, leave }
})

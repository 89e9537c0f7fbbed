import { defineStore } from 'pinia'
import type { Calls } from '@contract/calls'
import type { GroupRead, Id } from '@contract/records'
import { ApiError } from '@/core/api'
import { call } from '@/core/call'
import { dayKey } from '@/utils/dates/days'
import { booksChanged, personBlocked } from './events'
import { serverRecords } from './serverRecord'

/** Books that are read together: the page of a read and its conversations show one record. */
export const useSharedReadsStore = defineStore('groupReads', () => {
  const reads = serverRecords((id: Id) => call('GET /social/reads/:id', { params: { id }, query: { today: dayKey() } }))
  booksChanged.on(reads.invalidate)
  personBlocked.on(reads.clear)

  /** Asks each time: others read on, too. What is known stays on show meanwhile. */
  async function load(id: Id): Promise<GroupRead> {
    try {
      return await reads.load(id, true)
    } catch (error) {
      if (error instanceof ApiError && error.code === 'not_found') reads.forget(id)
      throw error
    }
  }

  /** Invites friends to read a book together, and begins it in the reader's own library. */
  async function start(plan: Calls['POST /social/buddy-reads']['body']) {
    const started = await call('POST /social/buddy-reads', { body: plan })
    void booksChanged.trigger()
    return started
  }

  /** Accepts an invitation, or takes up what a club reads. The book comes into the library with it. */
  async function join(id: Id) {
    await call('POST /social/reads/:id/accept', { params: { id }, query: { today: dayKey() } })
    void booksChanged.trigger()
  }

  /** Declines an invitation, or leaves. The book and its progress stay with the reader. */
  const leave = (id: Id) => call('POST /social/reads/:id/decline', { params: { id } })

  return { reads: reads.values, load, start, join, leave }
})

import type { ImportSource } from '../keys'
import type { Id, Instant } from './values'

/** `total` is always the sum of the five counts after it. */
export interface ImportJob {
  id: Id
  source: ImportSource
  status: 'matching' | 'retrying' | 'ready'
  total: number
  pending: number
  retrying: number
  found: number
  review: number
  missing: number
  nextAttemptAt: Instant | null
}

import type { Day, EarnedBadge, Id } from '@contract/records'
import type { Db } from '../db'

/** What led to the write that may have earned something. */
export interface Cause {
  /** The reader's day of the write. */
  today: Day
  /** The timed session, so that a repeated call can answer its levels again. */
  sessionId?: Id
  fromImport?: boolean
}

/**
 * Compares the reader's figures with the levels not yet earned, stores those reached and answers them. Follows every
 * write that can change a figure, in its transaction.
 */
export async function awardBadges(_tx: Db, _reader: Id, _cause: Cause): Promise<EarnedBadge[]> {
  return []
}

/** The levels that one timed session earned, in whichever of its saves. */
export async function badgesOfSession(_db: Db, _reader: Id, _sessionId: Id): Promise<EarnedBadge[]> {
  return []
}

/** One stored level as news, made from its key. */
export function asNews(key: string): EarnedBadge {
  return { key, family: key, level: 1, levels: 1, target: 1, icon: 'trophy', season: null, seasonYear: null }
}

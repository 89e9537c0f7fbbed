import type { Id, ProgressResult } from '@contract/records'
import type { Progress } from '@contract/requests/library'
import { awardBadges } from '../badges/award'
import type { Changed } from '../badges/figures'
import { now } from '../clock'
import { calendar, earnStamp } from '../days'
import type { Db } from '../db'
import { readingLog } from '../db/schema'
import { move, percentOf, type Change, type Reading } from './moves'
import { libraryWrite, ownReading, saveReading, userBook } from './readings'

/** Where a reading stands on a page. */
export function atPage({ pageTotal, percent }: Pick<Reading, 'pageTotal' | 'percent'>, page: number): Change {
  return { progressPage: page, percent: percentOf(page, pageTotal) ?? percent }
}

/** Reading takes a book off the pile, or up again. */
export function takeUp(reading: Reading, today: string): Change {
  return reading.status === 'tbr' || reading.status === 'paused' ? move(reading, 'reading', today) : {}
}

/** The hour at which a finished book was read can fill a square of a bingo card. */
export function changedByReading({ status }: Reading): Changed[] {
  return status === 'read' ? ['log', 'books'] : ['log']
}

export function logProgress(db: Db, reader: Id, id: Id, input: Progress): Promise<ProgressResult> {
  const { page, minutes, percent, localDate } = input
  return libraryWrite(db, reader, async tx => {
    const reading = await ownReading(tx, reader, id)
    const pages = Math.max(0, page - reading.progressPage)
    if (minutes || pages) {
      await tx.insert(readingLog).values({
        userId: reader, userBookId: id, timed: false, day: localDate, seconds: minutes * 60, pages, at: now(),
        startPage: reading.progressPage, endPage: page,
      })
      await earnStamp(tx, reader, localDate)
    }
    await saveReading(tx, reading, {
      ...takeUp(reading, localDate),
      // A finished book stays at its end.
      ...(reading.status !== 'read' && atPage({ ...reading, percent: percent ?? reading.percent }, page)),
      lastReadAt: now(),
    })
    await awardBadges(tx, reader, { today: localDate, changed: changedByReading(reading) })
    return progressResult(tx, reader, id, localDate)
  })
}

export async function progressResult(tx: Db, reader: Id, id: Id, today: string): Promise<ProgressResult> {
  const book = await userBook(tx, reader, id)
  return { userBook: book.parse(), today: (await calendar(tx, reader, today)).status(today) }
}

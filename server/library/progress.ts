import { randomUUID } from 'node:crypto'
import type { Id, ProgressResult } from '@contract/records'
import type { Progress } from '@contract/requests/library'
import { awardBadges } from '../badges/award'
import type { Changed } from '../badges/badgeFigures'
import { now } from '../clock'
import type { Db } from '../db'
import { readingLog } from '../db/schema'
import { calendar, earnStamps } from '../streak'
import { move, moveTo, type Change, type Place, type Reading } from './moves'
import { isNewPlace, moveToLastPlace, timeOfPlace } from './places'
import { libraryWrite, ownReading, saveReading, userBook } from './readings'

/** Reading takes a book off the pile, or up again. */
export function takeUp(reading: Reading, today: string): Change {
  return reading.status === 'tbr' || reading.status === 'paused' ? move(reading, 'reading', today) : {}
}

/** The hour at which a finished book was read can fill a square of a bingo card. */
export function changedByReading({ status }: Reading): Changed[] {
  return status === 'read' ? ['log', 'books'] : ['log']
}

export function logProgress(db: Db, reader: Id, id: Id, input: Progress): Promise<ProgressResult> {
  const { id: ownId, page, minutes, percent, localDate } = input
  return libraryWrite(db, reader, async tx => {
    const reading = await ownReading(tx, reader, id)
    const place: Place = {
      // Minutes with a finished book say nothing of its page as long as that is its last.
      page: reading.status === 'read' && page === reading.progressPage ? null : page,
      percent: reading.pageTotal ? null : percent,
    }
    const isNew = isNewPlace(reading, place)
    if (minutes || isNew) {
      const entry = ownId ?? randomUUID()
      const [added] = await tx.insert(readingLog).values({
        id: entry, userId: reader, userBookId: id, timed: false, day: localDate, seconds: minutes * 60, at: now(),
        startPage: reading.progressPage, savedPage: place.page, savedPercent: place.percent,
        placedAt: isNew ? await timeOfPlace(tx, reading, entry, place) : null,
      }).onConflictDoNothing().returning({ id: readingLog.id })
      if (!added) return progressResult(tx, reader, id, localDate)
    }
    await saveReading(tx, reading, {
      ...takeUp(reading, localDate), ...isNew ? await moveToLastPlace(tx, reading) : moveTo(reading, place),
      lastReadAt: now(),
    })
    await earnStamps(tx, reader, localDate)
    await awardBadges(tx, reader, { today: localDate, changed: changedByReading(reading), userBookId: id })
    return progressResult(tx, reader, id, localDate)
  })
}

export async function progressResult(tx: Db, reader: Id, id: Id, today: string): Promise<ProgressResult> {
  const book = await userBook(tx, reader, id)
  return { userBook: book.parse(), today: (await calendar(tx, reader, today)).status(today) }
}

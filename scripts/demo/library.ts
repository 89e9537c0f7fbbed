/*
 * Turns the description of a demo reader into rows for books, reading sessions, stamps, reviews
 * and badges. `fillLibrary` builds a reading history and one `createBook` function, then adds
 * imported books, readings, the TBR and stopped books. Each step except the TBR moves the shared
 * clock to the time of its data before it awards badges. `createBook` counts the books of each
 * work across all steps, so their order decides which one is the first reading and which is a
 * reread. The clock is cleared at the end.
 */
import { randomUUID } from 'node:crypto'
import { lt } from 'drizzle-orm'
import { addDays } from '@contract/days'
import type { Day } from '@contract/records'
import { awardBadges } from '../../server/badges/award'
import { setClock } from '../../server/clock'
import type { Db } from '../../server/db'
import { badgeLevels, readingLog, reviews, stamps, userBooks } from '../../server/db/schema'
import { percentOf } from '../../server/library/readingChanges'
import { Calendar, ReadingDays, loadReadingDays, type DayRule } from '../../server/streak'
import { parseRatedTitles, type DemoReader, type Review } from './reader'
import { buildReadingHistory, type Reading, type DemoSession } from './readingHistory'
import { SeededRandom } from './seededRandom'
import type { Catalogue } from './works'

type NewBook = typeof userBooks.$inferInsert & { id: string }

/** Noon of a day, or now if that is earlier. */
export const noonOf = (day: Day) => new Date(Math.min(new Date(`${day}T12:00:00`).getTime(), Date.now()))

const endOf = ({ startedAt, seconds }: DemoSession) => new Date(startedAt.getTime() + seconds * 1000)

interface DemoLibrary {
  tx: Db
  userId: string
  reader: DemoReader
  today: Day
  joinedOn: Day
  readings: Reading[]
  createBook: (title: string, addedOn: Day) => NewBook
}

/**
 * Fills a reader's library in chronological order, with the clock set to each time, so that stamps and badges are
 * earned on the right days.
 */
export async function fillLibrary(tx: Db, userId: string, reader: DemoReader, today: Day, catalogue: Catalogue) {
  const joinedOn = addDays(today, -reader.joinedDaysAgo)
  const readings = buildReadingHistory(reader, today, title => catalogue.find(title).pages)
  const createBook = bookFactory(userId, joinedOn, catalogue)
  const library = { tx, userId, reader, today, joinedOn, readings, createBook }

  await addImportedBooks(library)
  await addReadings(library)
  // The TBR and the stopped books draw from this one sequence, so an extra draw for the first
  // shifts the dates of the second.
  const random = new SeededRandom(`${reader.username} pile`)
  await addTbrBooks(library, random)
  await addStoppedBooks(library, random)
  setClock(null)
}

/** Returns a function that fills in the columns that all books have. A second reading of a work becomes a reread. */
function bookFactory(userId: string, joinedOn: Day, catalogue: Catalogue): DemoLibrary['createBook'] {
  const nextRereadIndex = new Map<string, number>()
  return (title, day) => {
    const { id: workId, pages } = catalogue.find(title)
    // The first book of a work gets 0. A title that is imported and also read with sessions gets 0
    // for the import and 1 for the reading.
    const rereadIndex = nextRereadIndex.get(workId) ?? 0
    nextRereadIndex.set(workId, rereadIndex + 1)
    // Nothing is added before the reader joined. An earlier day becomes the day of joining, so
    // several books can share it.
    const addedOn = day < joinedOn ? joinedOn : day
    const addedAt = noonOf(addedOn)
    return {
      id: randomUUID(), userId, workId, rereadIndex, addedOn, status: 'read', pageCount: pages, createdAt: addedAt,
      updatedAt: addedAt,
    }
  }
}

async function addImportedBooks({ tx, userId, reader, joinedOn, readings, createBook }: DemoLibrary) {
  const importedBooks = parseRatedTitles(reader.imported).map(({ title, rating }) => {
    const book = createBook(title, joinedOn)
    // An imported book counts as read to its last page, or to page 0 if the work has no page
    // count.
    const progressPage = book.pageCount ?? 0
    return { title, row: { ...book, rating, imported: true, progressPage, percent: 100, format: 'paper' as const } }
  })
  // Drizzle throws if `values` gets an empty list, and there would be no import to award badges
  // for.
  if (!importedBooks.length) return

  setClock(noonOf(joinedOn))
  await tx.insert(userBooks).values(importedBooks.map(({ row }) => row))
  await awardBadges(tx, userId, { today: joinedOn, fromImport: true })
  // If a book has also been finished with reading sessions, its review belongs to that reading.
  const titlesOfFinishedReadings = new Set(readings.filter(({ isFinished }) => isFinished).map(({ title }) => title))
  for (const { title, row } of importedBooks) {
    if (!titlesOfFinishedReadings.has(title)) await addReview(tx, row.id, reader.reviews?.[title])
  }
}

/** Adds readings with their sessions, stamps and badges. */
async function addReadings({ tx, userId, reader, today, readings, createBook }: DemoLibrary) {
  const random = new SeededRandom(`${reader.username} library`)
  const stampRule = (await loadReadingDays(tx, userId)).ruleOn(today)
  let remainingStamps = findStamps(readings, stampRule)
  for (const reading of sortReadings(readings)) {
    const last = lastSession(reading)
    setClock(endOf(last))
    const book = createBookOfReading(reading, createBook, random)
    await addReading(tx, book, reading)
    if (reading.isFinished) await addReview(tx, book.id, reader.reviews?.[reading.title])

    // Current readings are added last, so add the stamps of all days that are left.
    const lastStampDay = reading.isFinished ? last.day : today
    const newStamps = remainingStamps.filter(({ day }) => day <= lastStampDay)
    // `newStamps` is the front of the list, because `findStamps` sorts by day. With stamps on the
    // 1st, 2nd and 5th and a last day on the 3rd, two are inserted and the 5th waits for a later
    // reading. This way, badges of a finished reading aren't awarded with stamps from its future.
    remainingStamps = remainingStamps.slice(newStamps.length)
    if (newStamps.length) await tx.insert(stamps).values(newStamps.map(stamp => ({ userId, ...stamp })))
    await awardBadges(tx, userId, { today: last.day })
  }
}

/** Creates the book of a reading. Most books are on the TBR for a while before they are started. */
function createBookOfReading(reading: Reading, createBook: DemoLibrary['createBook'], random: SeededRandom): NewBook {
  const daysOnTbr = random.happens(0.7) ? random.integer(3, 160) : 0
  // The wait is counted back from the first session, but `createBook` doesn't go back beyond the
  // day of joining. A book started on 10 June after 30 days, by a reader who joined on 1 June, is
  // added on 1 June instead of 11 May. That is why `tbrOn` takes `addedOn` and not the calculated
  // day.
  const book = createBook(reading.title, addDays(firstDay(reading), -daysOnTbr))
  return { ...book, tbrOn: daysOnTbr ? book.addedOn : null, scanned: random.happens(0.1) }
}

/** Sorts readings by their last session. Current readings come last, even if that session was long ago. */
function sortReadings(readings: Reading[]): Reading[] {
  const byLastSession = readings.toSorted((a, b) => Number(lastSession(a).startedAt) - Number(lastSession(b).startedAt))
  const finishedReadings = byLastSession.filter(({ isFinished }) => isFinished)
  const currentReadings = byLastSession.filter(({ isFinished }) => !isFinished)
  return [...finishedReadings, ...currentReadings]
}

/** Adds a reading with all its sessions, as it was after the last one. */
async function addReading(tx: Db, book: NewBook, reading: Reading) {
  const { pageCount, sessions, format, rating, isFinished } = reading
  const last = lastSession(reading)
  const lastReadAt = endOf(last)
  const startedOn = firstDay(reading)
  // The page and percentage before the last session are kept only for finished books.
  // `startedFromTbrOn` stays null for a book that wasn't on the TBR, since its `tbrOn` is null.
  await tx.insert(userBooks).values({
    ...book, pageCount, format, rating, startedOn, lastReadAt,
    status: isFinished ? 'read' : 'reading',
    progressPage: last.endPage,
    percent: percentOf(last.endPage, pageCount) ?? 0,
    pageBefore: isFinished ? last.startPage : undefined,
    percentBefore: isFinished ? percentOf(last.startPage, pageCount) : undefined,
    startedFromTbrOn: book.tbrOn && startedOn,
    finishedOn: isFinished ? last.day : null,
    updatedAt: lastReadAt,
  })
  await tx.insert(readingLog).values(sessions.map(session => {
    const { day, startedAt, seconds, startPage, endPage, timed } = session
    return {
      userId: book.userId, userBookId: book.id, day, at: startedAt, seconds, startPage, savedPage: endPage, timed,
      hour: timed ? startedAt.getHours() : null, placedAt: endOf(session), createdAt: endOf(session),
    }
  }))
}

const firstDay = (reading: Reading): Day => (reading.sessions[0] ?? lastSession(reading)).day

function lastSession({ title, sessions }: Reading): DemoSession {
  const last = sessions.at(-1)
  if (!last) throw new Error(`The reading of "${title}" has no sessions.`)
  return last
}

async function addReview(tx: Db, userBookId: string, review: Review | undefined) {
  // The review is spread last, so its own visibility replaces the default `friends`.
  if (review) await tx.insert(reviews).values({ userBookId, spoiler: false, visibility: 'friends', ...review })
}

/** Returns the days with enough reading for a stamp, in order, each with the time at which it was earned. */
function findStamps(readings: Reading[], rule: DayRule): { day: Day, earnedAt: Date }[] {
  const sessionsByDay = new Map<Day, DemoSession[]>()
  for (const session of readings.flatMap(({ sessions }) => sessions)) {
    // Readings can overlap, so sessions of several books on the same day count together towards
    // its stamp.
    sessionsByDay.set(session.day, [...sessionsByDay.get(session.day) ?? [], session])
  }
  const dayTotals = [...sessionsByDay].map(([day, sessions]) => totalOfDay(day, sessions))
  const calendar = new Calendar(new ReadingDays([], [rule]), dayTotals)
  // The map keeps the order in which days were first met, reading by reading, so the result has to
  // be sorted.
  return [...sessionsByDay]
    .filter(([day]) => calendar.earnsStamp(day))
    .map(([day, sessions]) => {
      // The stamp is dated by the end of the day's last session, even if an earlier one was
      // enough.
      const lastEnd = Math.max(...sessions.map(session => Number(endOf(session))))
      return { day, earnedAt: new Date(lastEnd) }
    })
    .sort((a, b) => a.day.localeCompare(b.day))
}

/**
 * Seconds are summed before rounding: sessions of 650 and 630 seconds make 21 minutes, where
 * rounding each of them would give 11 + 11 = 22.
 */
const totalOfDay = (day: Day, sessions: DemoSession[]) => ({
  day,
  minutes: Math.round(sessions.reduce((sum, { seconds }) => sum + seconds, 0) / 60),
  pages: sessions.reduce((sum, { startPage, endPage }) => sum + endPage - startPage, 0),
  progressed: true, userBookId: null, genre: null,
})

/** Adds the TBR. Its first book was added last. */
async function addTbrBooks({ tx, reader, today, createBook }: DemoLibrary, random: SeededRandom) {
  // The first title lands 3 to 10 days ago, and the second 2 to 9 days before that.
  let daysAgo = 1
  const tbrBooks = reader.tbr.map(title => {
    daysAgo += random.integer(2, 9)
    const book = createBook(title, addDays(today, -daysAgo))
    return { ...book, status: 'tbr' as const, tbrOn: book.addedOn }
  })
  if (tbrBooks.length) await tx.insert(userBooks).values(tbrBooks)
}

/** Adds paused and DNF books. */
async function addStoppedBooks({ tx, userId, reader, today, createBook }: DemoLibrary, random: SeededRandom) {
  const createStoppedBooks = (status: 'paused' | 'dnf', lastPages: Record<string, number> = {}) =>
    Object.entries(lastPages).map(([title, progressPage], index) => {
      // Books of one status stay apart: the first lies 40 to 100 days back, the second 170 to 230.
      // Both statuses start at index 0, so their dates mix and the books are sorted below.
      const daysAgo = 40 + 130 * index + random.integer(0, 60)
      const book = createBook(title, addDays(today, -daysAgo))
      return {
        ...book, status, progressPage, percent: percentOf(progressPage, book.pageCount ?? null) ?? 0,
        startedOn: book.addedOn, lastReadAt: book.createdAt,
      }
    })
  const stoppedBooks = [...createStoppedBooks('paused', reader.paused), ...createStoppedBooks('dnf', reader.dnf)]
  const oldestFirst = stoppedBooks.sort((a, b) => Number(a.createdAt) - Number(b.createdAt))
  for (const book of oldestFirst) {
    setClock(book.createdAt ?? null)
    await tx.insert(userBooks).values(book)
    await awardBadges(tx, userId, { today: book.addedOn })
  }
}

/** Marks all badges except the newest as seen. */
export async function markOldBadgesSeen(tx: Db, today: Day) {
  // The comparison is strict and covers all readers: a badge earned at that noon or later keeps
  // its state, so it can still be announced.
  const twoDaysAgo = noonOf(addDays(today, -2))
  await tx.update(badgeLevels).set({ announcedAt: twoDaysAgo, seenAt: twoDaysAgo })
    .where(lt(badgeLevels.earnedAt, twoDaysAgo))
}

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

interface Account {
  id: string
  reader: DemoReader
}

/** Noon of a day, or now if that is earlier. */
export const noonOf = (day: Day) => new Date(Math.min(new Date(`${day}T12:00:00`).getTime(), Date.now()))

const endOf = ({ startedAt, seconds }: DemoSession) => new Date(startedAt.getTime() + seconds * 1000)

/**
 * Fills a reader's library in chronological order, with the clock set to each time, so that stamps and badges are
 * earned on the right days.
 */
export async function fillLibrary(tx: Db, account: Account, catalogue: Catalogue, today: Day) {
  const { reader } = account
  const joinedOn = addDays(today, -reader.joinedDaysAgo)
  const createBook = bookFactory(account.id, joinedOn, catalogue)
  const readings = buildReadingHistory(reader, today, title => catalogue.find(title).pages)

  await addImportedBooks(tx, reader, joinedOn, readings, createBook)
  await addReadings(tx, account, today, readings, createBook)
  await addUnreadBooks(tx, reader, (title, daysAgo) => createBook(title, addDays(today, -daysAgo)))
  setClock(null)
}

type CreateBook = (title: string, addedOn: Day) => NewBook

/** Returns a function for the columns that all books have. The second reading of the same work becomes a reread. */
function bookFactory(userId: string, joinedOn: Day, catalogue: Catalogue): CreateBook {
  const nextRereadIndex = new Map<string, number>()
  return (title, day) => {
    const { id: workId, pages } = catalogue.find(title)
    const rereadIndex = nextRereadIndex.get(workId) ?? 0
    nextRereadIndex.set(workId, rereadIndex + 1)
    const addedOn = day < joinedOn ? joinedOn : day
    const addedAt = noonOf(addedOn)
    return {
      id: randomUUID(), userId, workId, rereadIndex, addedOn, status: 'read', pageCount: pages, createdAt: addedAt,
      updatedAt: addedAt,
    }
  }
}

async function addImportedBooks(
  tx: Db, reader: DemoReader, joinedOn: Day, readings: Reading[], createBook: CreateBook,
) {
  const importedBooks = parseRatedTitles(reader.imported).map(({ title, rating }) => {
    const book = createBook(title, joinedOn)
    const progressPage = book.pageCount ?? 0
    return { title, row: { ...book, rating, imported: true, progressPage, percent: 100, format: 'paper' as const } }
  })
  const [firstBook] = importedBooks
  if (!firstBook) return

  setClock(noonOf(joinedOn))
  await tx.insert(userBooks).values(importedBooks.map(({ row }) => row))
  await awardBadges(tx, firstBook.row.userId, { today: joinedOn, fromImport: true })
  // If the reader has also read a book with sessions, the review belongs to that reading.
  const titlesWithSessions = new Set(readings.filter(isFinished).map(({ title }) => title))
  for (const { title, row } of importedBooks) {
    if (!titlesWithSessions.has(title)) await addReview(tx, row.id, reader.reviews?.[title])
  }
}

/** Adds readings with their sessions, stamps and badges. */
async function addReadings(
  tx: Db, { id: userId, reader }: Account, today: Day, readings: Reading[], createBook: CreateBook,
) {
  const random = new SeededRandom(`${reader.username} library`)
  let remainingStamps = earnedStamps(readings, (await loadReadingDays(tx, userId)).ruleOn(today))
  const byLastSession = readings.toSorted((a, b) => Number(lastSession(a).startedAt) - Number(lastSession(b).startedAt))
  // Current readings come last, even if their last session was long ago.
  const currentReadings = byLastSession.filter(reading => !isFinished(reading))
  for (const reading of [...byLastSession.filter(isFinished), ...currentReadings]) {
    const lastDay = lastSession(reading).day
    setClock(endOf(lastSession(reading)))
    // Most books are on the TBR for a while before they are started.
    const daysOnTbr = random.happens(0.7) ? random.integer(3, 160) : 0
    const book = createBook(reading.title, addDays(firstDay(reading), -daysOnTbr))
    const tbrOn = daysOnTbr ? book.addedOn : null
    await addReading(tx, { ...book, tbrOn, scanned: random.happens(0.1) }, reading)
    if (reading.finished) await addReview(tx, book.id, reader.reviews?.[reading.title])

    const isEarned = ({ day }: { day: Day }) => !reading.finished || day <= lastDay
    const newStamps = remainingStamps.filter(isEarned)
    remainingStamps = remainingStamps.filter(stamp => !isEarned(stamp))
    if (newStamps.length) await tx.insert(stamps).values(newStamps.map(stamp => ({ userId, ...stamp })))
    await awardBadges(tx, userId, { today: lastDay })
  }
}

/** Adds a reading with all its sessions, as it was after the last one. */
async function addReading(tx: Db, book: NewBook, reading: Reading) {
  const { pageCount, sessions, format, rating, finished } = reading
  const { day: lastDay, startPage, endPage } = lastSession(reading)
  const lastReadAt = endOf(lastSession(reading))
  const startedOn = firstDay(reading)
  await tx.insert(userBooks).values({
    ...book,
    pageCount,
    status: finished ? 'read' : 'reading',
    format,
    rating,
    progressPage: endPage,
    percent: percentOf(endPage, pageCount) ?? 0,
    pageBefore: finished ? startPage : undefined,
    percentBefore: finished ? percentOf(startPage, pageCount) : undefined,
    startedOn,
    startedFromTbrOn: book.tbrOn && startedOn,
    finishedOn: finished ? lastDay : null,
    lastReadAt,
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

const isFinished = ({ finished }: Reading) => finished

const firstDay = (reading: Reading): Day => (reading.sessions[0] ?? lastSession(reading)).day

function lastSession({ title, sessions }: Reading): DemoSession {
  const last = sessions.at(-1)
  if (!last) throw new Error(`The reading of "${title}" has no sessions.`)
  return last
}

async function addReview(tx: Db, userBookId: string, review: Review | undefined) {
  if (review) await tx.insert(reviews).values({ userBookId, spoiler: false, visibility: 'friends', ...review })
}

/** Returns the days with enough reading for a stamp, in order, each with the time at which it was earned. */
function earnedStamps(readings: Reading[], rule: DayRule): { day: Day, earnedAt: Date }[] {
  const sessionsByDay = new Map<Day, DemoSession[]>()
  for (const session of readings.flatMap(({ sessions }) => sessions)) {
    sessionsByDay.set(session.day, [...sessionsByDay.get(session.day) ?? [], session])
  }
  const calendar = new Calendar(new ReadingDays([], [rule]), [...sessionsByDay].map(([day, sessions]) => ({
    day,
    minutes: Math.round(sessions.reduce((sum, { seconds }) => sum + seconds, 0) / 60),
    pages: sessions.reduce((sum, { startPage, endPage }) => sum + endPage - startPage, 0),
    progressed: true,
    userBookId: null,
    genre: null,
  })))
  return [...sessionsByDay]
    .filter(([day]) => calendar.earnsStamp(day))
    .map(([day, sessions]) => {
      const lastEnd = Math.max(...sessions.map(session => Number(endOf(session))))
      return { day, earnedAt: new Date(lastEnd) }
    })
    .sort((a, b) => a.day.localeCompare(b.day))
}

/** Adds the TBR, whose first book is the latest, and paused and DNF books. */
async function addUnreadBooks(
  tx: Db, { username, tbr, paused = {}, dnf = {} }: DemoReader, createBook: (title: string, daysAgo: number) => NewBook,
) {
  const random = new SeededRandom(`${username} pile`)
  let daysAgo = 1
  const tbrBooks = tbr.map(title => {
    daysAgo += random.integer(2, 9)
    const book = createBook(title, daysAgo)
    return { ...book, status: 'tbr' as const, tbrOn: book.addedOn }
  })
  if (tbrBooks.length) await tx.insert(userBooks).values(tbrBooks)

  const createStoppedBooks = (status: 'paused' | 'dnf', lastPages: Record<string, number>) =>
    Object.entries(lastPages).map(([title, progressPage], index) => {
      const book = createBook(title, 40 + 130 * index + random.integer(0, 60))
      return {
        ...book, status, progressPage, percent: percentOf(progressPage, book.pageCount ?? null) ?? 0,
        startedOn: book.addedOn, lastReadAt: book.createdAt,
      }
    })
  const stoppedBooks = [...createStoppedBooks('paused', paused), ...createStoppedBooks('dnf', dnf)]
  for (const book of stoppedBooks.reverse()) {
    setClock(book.createdAt ?? null)
    await tx.insert(userBooks).values(book)
    await awardBadges(tx, book.userId, { today: book.addedOn })
  }
}

/** Marks all badges except the newest as seen. */
export async function markOldBadgesSeen(tx: Db, today: Day) {
  const twoDaysAgo = noonOf(addDays(today, -2))
  await tx.update(badgeLevels).set({ announcedAt: twoDaysAgo, seenAt: twoDaysAgo })
    .where(lt(badgeLevels.earnedAt, twoDaysAgo))
}

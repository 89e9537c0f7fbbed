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

const closingOf = ({ at, seconds }: Pick<DemoSession, 'at' | 'seconds'>) => new Date(at.getTime() + seconds * 1000)

/**
 * Fills a reader's library in chronological order, with the clock set to each time, so that stamps and badges are
 * earned on the right days.
 */
export async function fillLibrary(tx: Db, { id: userId, reader }: Account, catalogue: Catalogue, today: Day) {
  const chance = new SeededRandom(`${reader.username} library`)
  const joined = addDays(today, -reader.joined)
  const readings = buildReadingHistory(reader, today, title => catalogue.find(title).pages)
  const rereads = new Map<string, number>()

  /** Columns of every reading. A second reading of the same work becomes a reread. */
  const book = (title: string, day: Day): NewBook => {
    const addedOn = day < joined ? joined : day
    const { id: workId, pages } = catalogue.find(title)
    const rereadIndex = rereads.get(workId) ?? 0
    rereads.set(workId, rereadIndex + 1)
    const moment = noonOf(addedOn)
    return {
      id: randomUUID(), userId, workId, rereadIndex, addedOn, status: 'read', pageCount: pages, createdAt: moment,
      updatedAt: moment,
    }
  }

  /** Titles whose review belongs to a reading with sessions, not to the imported one. */
  const reviewed = new Set(readings.filter(isFinished).map(({ title }) => title))
  const imported = parseRatedTitles(reader.imported).map(({ title, rating }) => ({
    title,
    row: {
      ...book(title, joined), rating, imported: true, progressPage: catalogue.find(title).pages, percent: 100,
      format: 'paper' as const,
    },
  }))
  await importOldBooks(tx, imported.map(({ row }) => row), joined)
  for (const { title, row } of imported) if (!reviewed.has(title)) await addReview(tx, row.id, reader.reviews?.[title])

  const earned = earnedStamps(readings, (await loadReadingDays(tx, userId)).ruleOn(today))
  readings.sort((a, b) => Number(lastOf(a).at) - Number(lastOf(b).at))
  // Current readings come last, even if their last session was long ago.
  const open = readings.filter(reading => !isFinished(reading))
  for (const reading of [...readings.filter(isFinished), ...open]) {
    const last = lastOf(reading)
    setClock(closingOf(last))
    // Most books are on the TBR for a while before they are started.
    const waited = chance.happens(0.7) ? chance.whole(3, 160) : 0
    const added = book(reading.title, addDays((reading.sittings[0] ?? last).day, -waited))
    await addReading(tx, { ...added, tbrOn: waited ? added.addedOn : null, scanned: chance.happens(0.1) }, reading)
    if (reading.finished) await addReview(tx, added.id, reader.reviews?.[reading.title])

    const reached = earned.splice(0, reading.finished ? countUpTo(earned, last.day) : earned.length)
    if (reached.length) await tx.insert(stamps).values(reached.map(stamp => ({ userId, ...stamp })))
    await awardBadges(tx, userId, { today: last.day })
  }
  await addUnread(tx, reader, (title, daysAgo) => book(title, addDays(today, -daysAgo)))
  setClock(null)
}

/** Adds a reading with all its sessions, as it was after the last one. */
async function addReading(tx: Db, book: NewBook, reading: Reading) {
  const { pageCount, sittings, format, rating, finished } = reading
  const last = lastOf(reading)
  const startedOn = (sittings[0] ?? last).day
  await tx.insert(userBooks).values({
    ...book,
    pageCount,
    status: finished ? 'read' : 'reading',
    format,
    rating,
    progressPage: last.endPage,
    percent: percentOf(last.endPage, pageCount) ?? 0,
    ...(finished && { pageBefore: last.startPage, percentBefore: percentOf(last.startPage, pageCount) }),
    startedOn,
    startedFromTbrOn: book.tbrOn && startedOn,
    finishedOn: finished ? last.day : null,
    lastReadAt: closingOf(last),
    updatedAt: closingOf(last),
  })
  await tx.insert(readingLog).values(sittings.map(({ day, at, seconds, startPage, endPage, timed }) => {
    const closedAt = closingOf({ at, seconds })
    return {
      userId: book.userId, userBookId: book.id, day, at, seconds, startPage, timed, hour: timed ? at.getHours() : null,
      savedPage: endPage, placedAt: closedAt, createdAt: closedAt,
    }
  }))
}

const isFinished = ({ finished }: Reading) => finished

const lastOf = ({ title, sittings }: Reading): DemoSession => {
  const last = sittings.at(-1)
  if (!last) throw new Error(`Nobody ever sat down with "${title}".`)
  return last
}

async function addReview(tx: Db, userBookId: string, review: Review | undefined) {
  if (review) await tx.insert(reviews).values({ userBookId, spoiler: false, visibility: 'friends', ...review })
}

async function importOldBooks(tx: Db, books: NewBook[], joined: Day) {
  const [first] = books
  if (!first) return
  setClock(noonOf(joined))
  await tx.insert(userBooks).values(books)
  await awardBadges(tx, first.userId, { today: joined, fromImport: true })
}

/** Returns the days with enough reading for a stamp, in order, each with the time at which it was earned. */
function earnedStamps(readings: Reading[], rule: DayRule): { day: Day, earnedAt: Date }[] {
  const byDay = new Map<Day, DemoSession[]>()
  for (const sitting of readings.flatMap(({ sittings }) => sittings)) {
    byDay.set(sitting.day, [...byDay.get(sitting.day) ?? [], sitting])
  }
  const calendar = new Calendar(new ReadingDays([], [rule]), [...byDay].map(([day, sittings]) => ({
    day,
    minutes: Math.round(sittings.reduce((sum, { seconds }) => sum + seconds, 0) / 60),
    pages: sittings.reduce((sum, { startPage, endPage }) => sum + endPage - startPage, 0),
    progressed: true,
    userBookId: null,
    genre: null,
  })))
  return [...byDay].filter(([day]) => calendar.earnsStamp(day)).sort()
    .map(([day, sittings]) => ({ day, earnedAt: new Date(Math.max(...sittings.map(each => Number(closingOf(each))))) }))
}

const countUpTo = (stamps: { day: Day }[], day: Day) => stamps.filter(stamp => stamp.day <= day).length

/** Adds the TBR, whose first book is the latest, and paused and DNF books. */
async function addUnread(
  tx: Db, { username, tbr, paused = {}, dnf = {} }: DemoReader, book: (title: string, daysAgo: number) => NewBook,
) {
  const chance = new SeededRandom(`${username} pile`)
  let daysAgo = 1
  const waiting = tbr.map(title => {
    const added = book(title, daysAgo += chance.whole(2, 9))
    return { ...added, status: 'tbr' as const, tbrOn: added.addedOn }
  })
  const laidAside = (['paused', 'dnf'] as const).flatMap(status =>
    Object.entries(status === 'paused' ? paused : dnf).map(([title, progressPage], index) => {
      const added = book(title, 40 + 130 * index + chance.whole(0, 60))
      return {
        ...added, status, progressPage, percent: percentOf(progressPage, added.pageCount ?? null) ?? 0,
        startedOn: added.addedOn, lastReadAt: added.createdAt,
      }
    }))
  if (waiting.length) await tx.insert(userBooks).values(waiting)
  for (const given of laidAside.reverse()) {
    setClock(given.createdAt ?? null)
    await tx.insert(userBooks).values(given)
    await awardBadges(tx, given.userId, { today: given.addedOn })
  }
}

/** Marks all badges except the newest as seen. */
export async function markOldBadgesSeen(tx: Db, today: Day) {
  const lately = noonOf(addDays(today, -2))
  await tx.update(badgeLevels).set({ announcedAt: lately, seenAt: lately }).where(lt(badgeLevels.earnedAt, lately))
}

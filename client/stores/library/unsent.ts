import { addDays } from '@contract/days'
import type { Day, HomeData, TodayStatus, UserBook } from '@contract/records'
import { splitSessionByDay } from '@contract/sessionDays'
import { endTimeOf, hasEnteredPosition, isSessionEntry, type ReadingEntry } from '@/core/outbox'
import { pageTotal, pageToPercent } from '@/utils/reading/progress'
import { rollOverHome, rollOverToday, addMinutesRead } from '@/utils/reading/today'

// Adds unsent readings to books and statistics from the server, so that they count on this device at once.

/** Converts sessions and typed progress to a common form with times, seconds per day and the final position. */
function normalizeReading(reading: ReadingEntry) {
  if (!isSessionEntry(reading)) {
    const { at, localDate, minutes } = reading
    return { ...reading, startedAt: at, endedAt: at, days: [{ localDate, durationS: minutes * 60 }] }
  }
  const hasMoved = reading.endPage !== reading.startPage
  // The reader may have corrected a later page back to the first one.
  const hasEnteredPage = hasEnteredPosition(reading) && reading.percent === undefined
  const page = hasMoved || hasEnteredPage ? reading.endPage : undefined
  return { ...reading, endedAt: new Date(endTimeOf(reading)).toISOString(), days: splitSessionByDay(reading), page }
}

/**
 * Returns the position of a book after the reader has entered another. As on the server, a page replaces a percentage
 * and vice versa if the page total is unknown, since they can't be compared.
 */
export function positionFields(
  book: UserBook, { page, percent }: { page?: number, percent?: number | null },
): Pick<UserBook, 'progressPage' | 'percent'> {
  const total = pageTotal(book)
  const replacesOtherUnit = !total && book.status !== 'read'
  if (replacesOtherUnit && percent) return { progressPage: 0, percent }
  if (replacesOtherUnit && page) return { progressPage: page, percent: 0 }
  const progressPage = page ?? book.progressPage
  return { progressPage, percent: pageToPercent(progressPage, total) ?? percent ?? book.percent }
}

/** Returns the book with the position of its latest unsent reading, unless the server has a later one. */
export function withUnsentPositions(loadedBook: UserBook, unsent: readonly ReadingEntry[]): UserBook {
  const entries = unsent.filter(({ userBookId }) => userBookId === loadedBook.id).map(normalizeReading)
  return entries.reduce((book, entry) => {
    const wasReadLater = (book.lastReadAt ?? '') > entry.endedAt
    if (wasReadLater) return book
    return { ...book, lastReadAt: entry.endedAt, ...positionFields(book, entry) }
  }, loadedBook)
}

/** Adds the minutes of readings to the home data, including days that began after it was loaded. */
export function withMinutesOf(loadedHome: HomeData, readings: readonly ReadingEntry[]): HomeData {
  const daysToAdd = uncountedDays(loadedHome, readings)
  const dates = [...new Set(daysToAdd.map(({ localDate }) => localDate))].sort()
  return dates.reduce((home, date) => {
    const seconds = daysToAdd.reduce((sum, day) => sum + (day.localDate === date ? day.durationS : 0), 0)
    return addSecondsRead(home, date, seconds)
  }, loadedHome)
}

function uncountedDays(loadedHome: HomeData, readings: readonly ReadingEntry[]) {
  const { date: today } = rollOverToday(loadedHome.today)
  // The server has already counted sessions whose response got lost, or whose end page was changed later.
  const isIncluded = ({ userBookId, startedAt }: ReturnType<typeof normalizeReading>) =>
    loadedHome.reading.some(({ id, lastReadAt }) => id === userBookId && (lastReadAt ?? '') >= startedAt)
  const isShown = (date: Day) => date >= loadedHome.today.date || loadedHome.week.some(day => day.date === date)
  return readings.map(normalizeReading).filter(entry => !isIncluded(entry)).flatMap(({ days }) => days)
    .filter(({ localDate, durationS }) => durationS && localDate <= today && isShown(localDate))
}

function addSecondsRead(home: HomeData, date: Day, seconds: number): HomeData {
  const oldStatus = statusOn(home, date)
  // The server's minutes are rounded. Rounding up again could show a stamp that the server doesn't give.
  const mightRoundUpTwice = oldStatus.minutes > 0
  const minutes = mightRoundUpTwice ? Math.floor(seconds / 60) : Math.round(seconds / 60)
  const newStatus = addMinutesRead(oldStatus, minutes)
  const newHome = withDayStatus(home, newStatus)
  // A late stamp for yesterday continues the streak.
  const getsStamp = newStatus.stamped && !oldStatus.stamped
  const isYesterday = addDays(date, 1) === home.today.date
  const savesStreak = getsStamp && isYesterday
  if (!savesStreak) return newHome
  return { ...newHome, today: { ...newHome.today, currentStreak: newHome.today.currentStreak + 1 } }
}

/** Returns the status of a day that home shows. Earlier days need as many minutes for a stamp as today. */
function statusOn({ today, week }: HomeData, date: Day): TodayStatus {
  const earlierDay = date < today.date && week.find(day => day.date === date)
  if (!earlierDay) return rollOverToday(today, date)
  const { minutes, state } = earlierDay
  const stamped = state === 'stamp'
  return { ...today, date, minutes, stamped, minutesLeft: stamped ? 0 : Math.max(1, today.stampMinutes - minutes) }
}

/** Updates a day in the home data, and starts a new week or year there if necessary. */
export function withDayStatus(loadedHome: HomeData, status: TodayStatus): HomeData {
  const home = rollOverHome(loadedHome, status.date)
  // A session that was sent late may return the status of an earlier day.
  const isEarlierDay = status.date < home.today.date
  const week = home.week.map(day => {
    if (day.date !== status.date) return day
    return { ...day, minutes: status.minutes, state: status.stamped ? 'stamp' : day.state }
  })
  return { ...home, week, today: isEarlierDay ? home.today : status }
}

import { addDays } from '@contract/days'
import type { Day, HomeData, TodayStatus, UserBook } from '@contract/records'
import { splitSessionByDay } from '@contract/sessionDays'
import { isSessionEntry, endTimeOf, type ReadingEntry } from '@/core/outbox'
import { pageTotal, pageToPercent } from '@/utils/reading/progress'
import { rollOverHome, rollOverToday, addMinutesRead } from '@/utils/reading/today'

// What was read counts on this device at once, whether or not the server has heard of it.

/** When it was read, for how long on each day and up to where, in whichever way it was told. */
function normalizeReading(reading: ReadingEntry) {
  if (!isSessionEntry(reading)) {
    const { at, localDate, minutes } = reading
    return { ...reading, begin: at, end: at, days: [{ localDate, durationS: minutes * 60 }] }
  }
  const { startedAt: begin, startPage, endPage } = reading
  const end = new Date(endTimeOf(reading)).toISOString()
  return { ...reading, begin, end, days: splitSessionByDay(reading), page: endPage === startPage ? undefined : endPage }
}

/** A book on the page where unsent reading has left it, unless it has been read since. */
export function withUnsentPositions(loadedBook: UserBook, unsent: readonly ReadingEntry[]): UserBook {
  const entries = unsent.filter(({ userBookId }) => userBookId === loadedBook.id).map(normalizeReading)
  return entries.reduce((book, entry) => {
    if (entry.end < (book.lastReadAt ?? '')) return book
    const progressPage = entry.page ?? book.progressPage
    const percent = pageToPercent(progressPage, pageTotal(book)) ?? entry.percent ?? book.percent
    return { ...book, lastReadAt: entry.end, progressPage, percent }
  }, loadedBook)
}

/** Home with the minutes that unsent reading adds to today, to the days since it was told, and to those of its week. */
export function withUnsentMinutes(loadedHome: HomeData, unsent: readonly ReadingEntry[]): HomeData {
  const { date: today } = rollOverToday(loadedHome.today)
  // One that only got another page, or whose answer got lost, is in the sum already.
  const isIncluded = ({ userBookId, begin }: ReturnType<typeof normalizeReading>) =>
    loadedHome.reading.some(({ id, lastReadAt }) => id === userBookId && (lastReadAt ?? '') >= begin)
  const isShown = (date: Day) => date >= loadedHome.today.date || loadedHome.week.some(day => day.date === date)
  const unsentDays = unsent.map(normalizeReading).filter(entry => !isIncluded(entry)).flatMap(({ days }) => days)
    .filter(({ localDate, durationS }) => durationS && localDate <= today && isShown(localDate))
  const dates = [...new Set(unsentDays.map(({ localDate }) => localDate))].sort()
  return dates.reduce((home, date) => {
    const status = statusOn(home, date)
    const seconds = unsentDays.reduce((sum, day) => sum + (day.localDate === date ? day.durationS : 0), 0)
    // The told minutes are rounded. Rounded up once more, they might promise a stamp that the server doesn't give.
    const minutes = status.minutes ? Math.floor(seconds / 60) : Math.round(seconds / 60)
    const day = addMinutesRead(status, minutes)
    const next = withToday(home, day)
    // The streak that yesterday's stamp has saved goes on.
    const savesStreak = day.stamped && !status.stamped && addDays(date, 1) === home.today.date
    return savesStreak ? { ...next, today: { ...next.today, currentStreak: next.today.currentStreak + 1 } } : next
  }, loadedHome)
}

/** A day as home knows it. One of the days before earns its stamp as today does. */
function statusOn({ today, week }: HomeData, date: Day): TodayStatus {
  const earlierDay = date < today.date && week.find(day => day.date === date)
  if (!earlierDay) return rollOverToday(today, date)
  const { minutes, state } = earlierDay
  const stamped = state === 'stamp'
  return { ...today, date, minutes, stamped, minutesLeft: stamped ? 0 : Math.max(1, today.stampMinutes - minutes) }
}

/** The day may be the first of a week or year of which home hasn't heard yet. */
export function withToday(loadedHome: HomeData, today: TodayStatus): HomeData {
  const home = rollOverHome(loadedHome, today.date)
  return {
    ...home,
    // A session that arrives late tells of an earlier day.
    today: today.date >= home.today.date ? today : home.today,
    week: home.week.map(day => day.date === today.date
      ? { ...day, minutes: today.minutes, state: today.stamped ? 'stamp' : day.state }
      : day),
  }
}

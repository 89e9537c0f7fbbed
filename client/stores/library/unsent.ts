import type { HomeData, TodayStatus, UserBook } from '@contract/records'
import { isSession, type SentReading } from '@/core/outbox'
import { pageTotal, pageToPercent } from '@/utils/reading/progress'
import { homeSinceMidnight, sinceMidnight, withMinutes } from '@/utils/reading/today'

// What was read counts on this device at once, whether or not the server has heard of it.

/** When it was read, for how long and up to where, in whichever way it was told. */
function factsOf(reading: SentReading) {
  if (!isSession(reading)) return { ...reading, begin: reading.at, end: reading.at, seconds: reading.minutes * 60 }
  const { startedAt: begin, durationS: seconds, startPage, endPage } = reading
  const end = new Date(Date.parse(begin) + seconds * 1000).toISOString()
  return { ...reading, begin, end, seconds, page: endPage === startPage ? undefined : endPage }
}

/** A book on the page where unsent reading has left it, unless it has been read since. */
export function withUnsentPlaces(told: UserBook, unsent: readonly SentReading[]): UserBook {
  return unsent.filter(({ userBookId }) => userBookId === told.id).map(factsOf).reduce((book, read) => {
    if (read.end < (book.lastReadAt ?? '')) return book
    const progressPage = read.page ?? book.progressPage
    const percent = pageToPercent(progressPage, pageTotal(book)) ?? read.percent ?? book.percent
    return { ...book, lastReadAt: read.end, progressPage, percent }
  }, told)
}

/** Home with the minutes that unsent reading adds to today, and to the days before since it was told. */
export function withUnsentMinutes(told: HomeData, unsent: readonly SentReading[]): HomeData {
  const { date: latest } = sinceMidnight(told.today)
  // One that only got another page, or whose answer got lost, is in the sum already.
  const isTold = ({ userBookId, begin }: ReturnType<typeof factsOf>) =>
    told.reading.some(({ id, lastReadAt }) => id === userBookId && (lastReadAt ?? '') >= begin)
  const added = unsent.map(factsOf).filter(read => read.seconds && read.localDate <= latest && !isTold(read))
  const days = new Set(added.map(({ localDate }) => localDate).filter(date => date >= told.today.date))
  return [...days].sort().reduce((home, date) => {
    const today = sinceMidnight(home.today, date)
    const seconds = added.reduce((sum, read) => sum + (read.localDate === date ? read.seconds : 0), 0)
    // The told minutes are rounded. Rounded up once more, they might promise a stamp that the server doesn't give.
    const minutes = today.minutes ? Math.floor(seconds / 60) : Math.round(seconds / 60)
    return withToday(home, withMinutes(today, minutes))
  }, told)
}

/** The day may be the first of a week or year of which home hasn't heard yet. */
export function withToday(told: HomeData, today: TodayStatus): HomeData {
  const home = homeSinceMidnight(told, today.date)
  return {
    ...home,
    // A session that arrives late tells of an earlier day.
    today: today.date >= home.today.date ? today : home.today,
    week: home.week.map(day => day.date === today.date
      ? { ...day, minutes: today.minutes, state: today.stamped ? 'stamp' : day.state }
      : day),
  }
}

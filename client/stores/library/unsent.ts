import type { HomeData, TodayStatus, UserBook } from '@contract/records'
import type { SentSession } from '@/core/sendSession'
import { pageTotal, pageToPercent } from '@/utils/reading/progress'
import { homeSinceMidnight, sinceMidnight, withMinutes } from '@/utils/reading/today'

// What was read counts on this device at once, whether or not the server has heard of it.

/** When a session was over, as the server notes it with the book. */
const endOf = ({ startedAt, durationS }: SentSession) =>
  new Date(Date.parse(startedAt) + durationS * 1000).toISOString()

/** A book on the page where unsent sessions have left it, unless it has been read since. */
export function withUnsentPlaces(told: UserBook, unsent: readonly SentSession[]): UserBook {
  return unsent.filter(({ userBookId }) => userBookId === told.id).reduce((book, session) => {
    const lastReadAt = endOf(session)
    if (lastReadAt < (book.lastReadAt ?? '')) return book
    const progressPage = session.endPage === session.startPage ? book.progressPage : session.endPage
    const percent = pageToPercent(progressPage, pageTotal(book)) ?? session.percent ?? book.percent
    return { ...book, lastReadAt, progressPage, percent }
  }, told)
}

/** Home with the minutes that unsent sessions add to today. */
export function withUnsentMinutes(told: HomeData, unsent: readonly SentSession[]): HomeData {
  const today = sinceMidnight(told.today)
  // One that only got another page, or whose answer got lost, is in the sum already.
  const isTold = ({ userBookId, startedAt }: SentSession) =>
    told.reading.some(({ id, lastReadAt }) => id === userBookId && (lastReadAt ?? '') > startedAt)
  const seconds = unsent.filter(session => session.localDate === today.date && !isTold(session))
    .reduce((sum, { durationS }) => sum + durationS, 0)
  // The told minutes are rounded. Rounded up once more, they might promise a stamp that the server doesn't give.
  const minutes = today.minutes ? Math.floor(seconds / 60) : Math.round(seconds / 60)
  return seconds ? withToday(told, withMinutes(today, minutes)) : told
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

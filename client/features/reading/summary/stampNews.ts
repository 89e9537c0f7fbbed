import type { TodayStatus } from '@contract/records'

type Today = Pick<TodayStatus, 'minutesLeft' | 'stamped' | 'currentStreak'>

/** What counts while nothing is known of the day. */
const unknownDay: Today = { minutesLeft: 20, stamped: false, currentStreak: 0 }

interface Unsaved {
  /** Read, but not in the day's sum yet. */
  minutes: number
  /** The page moved on, be it saved or not. */
  turned: boolean
}

/** How the day's stamp stands. What it takes is the reader's own choice: some minutes, or a single page. */
export function stampNews(today: Today = unknownDay, { minutes, turned }: Unsaved) {
  const left = Math.max(0, today.minutesLeft - minutes)
  const onePageIsEnough = today.minutesLeft === 0
  return {
    earned: today.stamped || (onePageIsEnough ? turned : left === 0),
    left,
    /** The stamp's place in the row of days, with this one. */
    day: today.currentStreak + (today.stamped ? 0 : 1),
  }
}

// All stamps, streaks and days off are calculated here.

export { loadCalendar, Calendar, thresholdMinutes } from './calendar'
export { changeDayRules, awardStamps } from './earning'
export { dayMinutes, loadDaySummaries, hasReadingActivity, loadReadingDays, loadStreakKind } from './facts'
export type { DaySummary } from './facts'
export { ReadingDays } from './readingDays'
export type { DayRule } from './readingDays'

// The one engine behind every stamp, streak and free day that an answer tells.

export { calendar, Calendar, thresholdMinutes } from './calendar'
export { changeDayRules, awardStamps } from './earning'
export { dayMinutes, daySummaries, hasReadingActivity, readingDays } from './facts'
export type { DaySummary } from './facts'
export { ReadingDays } from './readingDays'
export type { DayRule } from './readingDays'

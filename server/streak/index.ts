// The one engine behind every stamp, streak and free day that an answer tells.

export { calendar, Calendar, fixedMinutes } from './calendar'
export { changeDayRules, earnStamps } from './earning'
export { dayMinutes, dayReadings, hasReading, readingDays } from './facts'
export type { DayReading } from './facts'
export { ReadingDays } from './readingDays'
export type { DayRule } from './readingDays'

import type { DayState, Season, StampDesign, StampStyle, StreakKind, Threshold } from '../keys'
import type { Person } from './account'
import type { BookBrief, CoverView, UserBook } from './books'
import type { Day, Id, Instant, TimeOfDay } from './values'

export interface ReadingSession {
  id: Id
  userBookId: Id
  startedAt: Instant
  durationS: number
  startPage: number
  endPage: number
  localDate: Day
}

export interface TodayStatus {
  date: Day
  minutes: number
  goalMinutes: number
  /** Minutes still missing for the day's stamp. */
  minutesLeft: number
  /** Minutes needed for the day's stamp, by the reader's own rule. */
  stampMinutes: number
  stamped: boolean
  /** Always in days, whatever the kind of streak. */
  currentStreak: number
}

export interface DayStamp {
  date: Day
  minutes: number
  state: DayState
  /** Only set if `state` is `stamp` or `freeze`. */
  kind: StampDesign | null
}

/** A badge level that a reader has earned. */
export interface EarnedBadge {
  key: string
  family: string
  level: number
  levels: number
  target: number
  icon: string
  season?: Season | null
  seasonYear?: number | null
}

export interface ProgressResult {
  userBook: UserBook
  today: TodayStatus
}

export interface SessionResult extends ProgressResult {
  session: ReadingSession
  newBadges: EarnedBadge[]
}

/** Response to a change of a book in the library. */
export interface ChangedUserBook extends UserBook {
  newBadges: EarnedBadge[]
}

export interface FriendLine {
  user: Person
  /** Null if the friend has finished a book instead. */
  badge: EarnedBadge | null
  title: string | null
  finishedOn: Day | null
  earnedAt: Instant | null
}

export interface HomeData {
  reading: UserBook[]
  today: TodayStatus
  /** Seven days, Monday first. */
  week: DayStamp[]
  booksReadThisYear: number
  booksGoal: number | null
  badges: {
    new: EarnedBadge[]
    fromImport: boolean
    friends: FriendLine[]
    latest: EarnedBadge | null
  }
}

export interface HomeBooks {
  automatic: Id | null
  chosen: Id[]
}

export interface GoalPlan {
  year: number
  prevYear: number
  prevBooks: number
  prevHours: number
  booksPerYear: number | null
  dailyMinutes: number
  pagesPerWeek: number | null
  forecast: number
}

export interface StreakStatus {
  /** Days or weeks, by `kind`. */
  current: number
  longest: number
  kind: StreakKind
  threshold: Threshold
  freezes: boolean
  freezesLeft: number
  stampsInMonth: number
  today: Day
  reminderEnabled: boolean
  reminderTime: TimeOfDay
}

export interface StampMonth {
  days: DayStamp[]
  currentStreak: number
  longestStreak: number
  hoursInMonth: number
  stampsInMonth: number
}

export interface StampCandidate extends CoverView {
  userBookId: Id
  title: string
  reason: 'stamped' | 'session' | 'reading'
  startedOn: Day | null
}

export interface StampDay {
  kind: StampDesign | null
  minutes: number
  /** Whether the daily goal was reached, which may differ from the rule for stamps. */
  goalMet: boolean
  userBookId: Id | null
  candidates: StampCandidate[]
}

export interface StampCollection {
  style: StampStyle
}

export interface Top5List {
  /** At most five, the favourite first. */
  books: BookBrief[]
  candidates: BookBrief[]
  saved: boolean
}

export interface RecapBook {
  title: string
  authors: string[]
  coverUrl: string | null
  minutes: number
  pages: number
  finished: boolean
  /** Whether the book may appear in share images. Missing from older servers. */
  shareable?: boolean
}

export interface RecapDay {
  date: Day
  from: Day | null
  minutes: number
  pages: number
  sessions: number
  daysRead: number
  currentStreak: number
  books: RecapBook[]
  /** `state` and the fields below are set only in the recap of a single day. */
  state?: DayState
  kind?: StampDesign | null
  goalMet?: boolean
  goalMinutes?: number
}

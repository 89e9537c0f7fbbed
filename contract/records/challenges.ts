import type {
  BingoPrompt, BingoTemplate, ChallengeKind, ChallengeStatus, CoverColour, Season, SeasonTaskKey, StreakKind,
} from '../keys'
import type { Person } from './account'
import type { BookBrief } from './books'
import type { Day, Id, Instant } from './values'

export interface ChallengeSummary {
  id: Id
  kind: ChallengeKind
  /** Bingo only. */
  template: BingoTemplate | null
  /** Season in which a season card was started. */
  season: Season | null
  /** Last day that counts. */
  endsOn: Day
  title: string
  year: number
  done: number
  /** 0 if no reading goal is set. */
  total: number
  percent: number
  status: ChallengeStatus
  onTrack: boolean
  /** Number of full bingo lines. */
  lines: number
}

export interface ChallengeOverview {
  season: { season: Season, done: number, total: number, daysLeft: number }
  active: ChallengeSummary[]
  completed: ChallengeSummary[]
  available: ChallengeKind[]
  badgesEarned: number
  streakKind: StreakKind
  /** In units of `streakKind`. */
  currentStreak: number
}

export interface CountPart {
  target: number | null
  read: number
  /** Books ahead of schedule, negative if behind. */
  ahead: number
  forecast: number
  onTrack: boolean
  perMonth: number[]
  latest: BookBrief[]
}

export interface ChallengeSlot {
  key: string
  /** Empty for an open slot. */
  source: '' | 'manual' | 'auto'
  book: BookBrief | null
  auto: boolean
  prompt: BingoPrompt | null
  text: string | null
}

export interface ChallengeBook {
  book: BookBrief
  /** A to Z, or empty. */
  letter: string
  color: CoverColour
  shareable: boolean
}

export interface ChallengeConfig {
  skipArticles: boolean
  template?: BingoTemplate
  custom?: string[]
}

export interface Challenge extends ChallengeSummary {
  config: ChallengeConfig
  /** Ready-made bingo cards only: the texts of the custom card that was stopped in the same year, if any. */
  stoppedCustomTexts: string[] | null
  count: CountPart | null
  slots: ChallengeSlot[]
  books: ChallengeBook[]
}

/** The letter that each work on the TBR will fill, by the id of the work. Empty for titles without such a letter. */
export type TbrLetters = Record<Id, string>

export interface SeasonTask {
  key: SeasonTaskKey
  target: number
  progress: number
  done: boolean
  doneOn: Day | null
  bookTitle: string | null
  running: boolean
}

export interface SeasonChallenge {
  season: Season
  year: number
  start: Day
  end: Day
  daysLeft: number
  done: number
  total: number
  needed: number
  badgeEarned: boolean
  tasks: SeasonTask[]
  friends: { user: Person, done: number, total: number }[]
  books: { book: BookBrief, shareable: boolean }[]
}

export interface AchievementLevel {
  key: string
  target: number
  earnedAt: Instant | null
  rare: boolean
  /** Whether an import has earned the level, so that its date isn't shown. */
  quiet: boolean
}

export interface Achievement {
  key: string
  family: string
  icon: string
  level: number
  levels: AchievementLevel[]
  earned: boolean
  earnedAt: Instant | null
  progress: number
  target: number
  season: Season | null
  seasonYear: number | null
  fact: number | null
  shareable: boolean
  new: boolean
}

export interface AchievementList {
  items: Achievement[]
  earned: number
  levels: number
  remaining: number
}

import type {
  Appearance, Genre, HomeBlockKey, Locale, Relation, Skin, StampStyle, Visibility, WarningDisplay, WarningTopic,
} from '../keys'
import type { Id, Instant, TimeOfDay } from './values'

/** A reader's name and picture, as shown to others. */
export interface Person {
  id: Id
  username: string
  displayName: string
  avatarUrl: string | null
}

export interface HomeBlock {
  key: HomeBlockKey
  visible: boolean
}

export interface UserSettings {
  /** Null uses the language of the device. */
  locale: Locale | null
  /** Null means light. */
  appearance: Appearance | null
  theme: Skin
  pageTurn: boolean
  motion: boolean
  favouriteGenres: Genre[]
  onboarded: boolean
  reminderEnabled: boolean
  reminderTime: TimeOfDay
  dailyGoalMinutes: number
  homeBlocks: HomeBlock[]
  stampStyle: StampStyle
}

export interface CurrentUser {
  id: Id
  email: string
  username: string
  displayName: string
  bio: string | null
  /** Without the at sign. */
  instagram: string | null
  /** Path of the profile page, without a leading slash. */
  goodreads: string | null
  avatarUrl: string | null
  createdAt: Instant
  settings: UserSettings
}

/** Response of signing up and signing in. Only the phone app gets a token. */
export interface SignedIn extends CurrentUser {
  token?: string
}

export interface AccountSecurity {
  emailChangedAt: Instant
  passwordChangedAt: Instant
}

export interface LoginSession {
  id: Id
  /** Complete user agent of the device that signed in. */
  label: string
  lastSeenAt: Instant
  current: boolean
}

export interface UsernameAvailability {
  valid: boolean
  available: boolean
}

export interface NotificationPrefs {
  reminderEnabled: boolean
  reminderTime: TimeOfDay
  streakRisk: boolean
  buddyClub: boolean
  friendRequests: boolean
  achievements: boolean
  authorReleases: boolean
  quietFrom: TimeOfDay
  quietTo: TimeOfDay
  /** Time of the warning that a streak is at risk, derived from the reminder, the quiet hours and the daily goal. */
  streakRiskTime: TimeOfDay
}

export interface PrivacySettings {
  shelvesVisibility: Visibility
  reviewsVisibility: Visibility
  progressVisibility: Visibility
  discoverableByContacts: boolean
}

export interface BlockedUser {
  userId: Id
  displayName: string
  username: string
  avatarUrl: string | null
}

export interface WarningPrefs {
  display: WarningDisplay
  avoidTopics: WarningTopic[]
  warnOnAdd: boolean
  markInSearch: boolean
}

export interface PersonMatch {
  person: Person
  relation: Relation
}

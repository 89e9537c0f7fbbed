import type { Relation } from '../keys'
import type { Person } from './account'
import type { Book } from './books'
import type { Day, Id, Instant } from './values'

export interface Friend {
  person: Person
  reading: Book | null
}

export interface FindFriends {
  inviteUsername: string
  requests: { person: Person }[]
  contacts: { person: Person, relation: Relation, reading: string | null, sharedBooks: number }[]
}

export interface ReadingLine {
  book: Book
  groupReadId: Id | null
  groupKind: ReadKind | null
  chapter: number | null
  percent: number | null
}

export interface PersonProfile {
  person: Person
  relation: Relation
  friendsSince: Instant | null
  bio: string | null
  instagram: string | null
  goodreads: string | null
  year: number
  /** Null if the shelf "read" is hidden. */
  booksThisYear: number | null
  /** Length of the streak in days, null if it is hidden. */
  streak: number | null
  /** Null if the shelf "reading" is hidden. */
  reading: ReadingLine[] | null
  togetherCount: number
  together: Book[]
}

export interface ProfileShareData {
  books: number
  pages: number
  covers: Book[]
}

export type ReadKind = 'buddy' | 'club'
export type MemberStatus = 'joined' | 'invited'
export type MemberRole = 'owner' | 'member'

/** An invitation to a buddy read, a club or the current book of a club, depending on which ids are set. */
export interface Invitation {
  kind: ReadKind
  groupReadId: Id | null
  clubId: Id | null
  clubName: string | null
  book: Book | null
  startsOn: Day | null
  from: Person
}

export interface StartedBuddyRead {
  id: Id
  /** Whether the reader has joined the same read of a friend instead, so that the friend's plan applies. */
  startedByFriend: boolean
}

export interface Recommendation {
  id: Id
  from: Person
  book: Book
  message: string
  suggestBuddy: boolean
}

export interface CardReader {
  me: boolean
  person: Person
  chapter: number
  /** Progress in the book, from 0 to 1. */
  fraction: number
  finished: boolean
  reached: boolean
}

/** Summary of a buddy read or of a club's current book. */
export interface ReadCard {
  id: Id
  kind: ReadKind
  clubId: Id | null
  clubName: string | null
  book: Book
  readers: CardReader[]
  partners: Person[]
  stopped: Person[]
  /** Whether an invited reader hasn't answered yet. */
  hasOpenInvitation: boolean
  finished: boolean
  startsOn: Day
  /** Current week of the schedule, 0 before the start. */
  week: number
  weeks: number
  targetChapter: number | null
  targetPage: number | null
  targetFraction: number | null
  paceEnabled: boolean
  chaptersPerWeek: number
  lockChapters: boolean
  weekFrom: number | null
  weekTo: number | null
  daysLeft: number | null
  averageFraction: number | null
  averageChapter: number | null
}

export interface SocialOverview {
  invitations: Invitation[]
  recommendations: Recommendation[]
  reads: ReadCard[]
  finished: ReadCard[]
  friendsReading: { person: Person, book: Book }[]
  friendsCount: number
  requests: number
}

export interface ReadMember {
  person: Person
  status: MemberStatus
  role: MemberRole
  /** Null if the member doesn't read along. */
  chapter: number | null
  fraction: number | null
  reached: boolean
}

export interface ScheduleWeek {
  week: number
  state: 'done' | 'missed' | 'current' | 'future'
  daysLeft: number | null
  startsOn: Day
  from: number
  to: number
}

export interface TalkTopic {
  /** 0 for the general conversation, otherwise a chapter or a week. */
  topic: number
  week: number | null
  open: boolean
  unread: number
  count: number
  unlockChapter: number | null
  last: { mine: boolean, author: Person, body: string } | null
}

export interface GroupRead {
  card: ReadCard
  /** Whether the conversation is read-only, since the club has started its next book or nobody reads any more. */
  ended: boolean
  members: ReadMember[]
  myStatus: MemberStatus
  myChapter: number
  lockedFrom: number | null
  lockedTo: number | null
  timeline: ScheduleWeek[]
  conversations: TalkTopic[]
  topics: TalkTopic[]
}

export interface ChatMessage {
  id: Id
  groupReadId: Id
  topic: number
  author: Person
  /** Whether the reader who gets this record has written it. */
  mine: boolean
  body: string
  createdAt: Instant
}

export interface Poll {
  id: Id
  closed: boolean
  total: number
  myVote: Id | null
  options: { id: Id, book: Book, percent: number }[]
}

export interface Club {
  id: Id
  name: string
  visibility: 'private' | 'public'
  myStatus: MemberStatus | null
  myRole: MemberRole | null
  currentStatus: MemberStatus | null
  myChapter: number | null
  membersCount: number
  members: ReadMember[]
  current: ReadCard | null
  general: TalkTopic | null
  weeks: TalkTopic[]
  schedule: ScheduleWeek[]
  polls: Poll[]
}

export interface ReadShare {
  book: Book
  readers: { me: boolean, person: Person, rating: number | null, quote: string | null }[]
  days: number
  chapters: number
  messages: number
  finishedOn: Day
  year: number
  /** Whether the book may appear in share images. Missing from older servers. */
  shareable?: boolean
}

export interface YearTogether {
  year: number
  partner: Person
  books: number
  pages: number
  buddyReads: number
  readAlongs: number
  messages: number
  covers: Book[]
  favourite: { book: Book, rating: number } | null
  longest: { book: Book, weeks: number } | null
  latestReadId: Id | null
}

/** Data of a live event `update`: the shared read that has changed, or nothing. */
export interface LiveUpdate {
  groupReadId?: Id
}

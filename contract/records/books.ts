import type {
  CoverChoiceKind, DrivenBy, Format, Genre, MainGenre, Mood, Pace, Status, Visibility, WarningStrength, WarningTopic,
} from '../keys'
import type { Colour, Day, Id, Instant } from './values'

export interface AuthorRef {
  id: Id
  name: string
}

/** The cover that a reader sees for a work, and its main colour. */
export interface CoverView {
  coverUrl: string | null
  coverTint: Colour | null
}

/** A work as one reader sees it. */
export interface Book extends CoverView {
  id: Id
  title: string
  authors: AuthorRef[]
  firstPublished: number | null
  pages: number | null
  isbn: string | null
  averageRating: number | null
  myStatus: Status | null
  myUserBookId: Id | null
  /** Topics in this book that the reader wants to avoid. Set only where books are found and added. */
  avoid?: WarningTopic[]
}

/** One reading of a work by a reader. Each reread is a separate UserBook. */
export interface UserBook {
  id: Id
  book: Book
  status: Status
  format: Format | null
  progressPage: number
  /** Page count of the reader's copy. Null uses that of the work. */
  pageCount: number | null
  percent: number
  rating: number | null
  startedOn: Day | null
  finishedOn: Day | null
  rereadIndex: number
  coverColor: Colour | null
  /** Whether the reader has made this book private. */
  private: boolean
  /** Whether share images may show the book. False for private books and shelves, and missing from older servers. */
  shareable?: boolean
  /** Slot in the manual order of the requested tab, otherwise null. */
  position: number | null
  genres: Genre[]
  tags: string[]
  hasReview: boolean
  minutesTotal: number
  /** Reading speed. Null until pages and minutes have been recorded together. */
  secondsPerPage: number | null
  lastReadAt: Instant | null
  createdAt: Instant
  updatedAt: Instant
}

/** A short form of a reading for challenges, statistics, the top 5 and the year review. */
export interface BookBrief extends CoverView {
  userBookId: Id
  workId: Id
  title: string
  author: string | null
  finishedOn: Day | null
  rating: number | null
  genre: MainGenre
  pages: number | null
  /** Days from start to finish, including both. */
  days: number | null
  /** Whether the book may appear in share images. Missing from older servers. */
  shareable?: boolean
}

export interface LatestReview {
  initial: string
  displayName: string
  rating: number | null
  text: string
  spoiler: boolean
}

export interface BookDetail extends Book {
  myBook: UserBook | null
  description: string | null
  moods: Mood[]
  pace: Pace | null
  commonWarnings: WarningTopic[]
  warningsCount: number
  reviewsCount: number
  latestReviews: LatestReview[]
}

export interface SearchResponse {
  results: Book[]
  /** Corrected search text, if it has results. */
  suggestion: string | null
  /** Whether a second request may find more in the external catalogue. */
  pending: boolean
}

export interface BookCover extends CoverView {
  id: Id
}

export interface EditionCover {
  id: Id
  coverUrl: string
  publisher: string | null
  /** A language code with two or three letters. */
  language: string | null
  year: number | null
}

export interface CoverChoice {
  choice: CoverChoiceKind
  editionId: Id | null
  workCoverUrl: string | null
  photoUrl: string | null
  reported: boolean
  editions: EditionCover[]
}

export interface AuthorBook extends CoverView {
  id: Id
  title: string
  authors: AuthorRef[]
  myStatus: Status | null
  myRating: number | null
  myPercent: number | null
}

export interface Author {
  id: Id
  name: string
  /** Free text. The first three or four digits in a row are the year. */
  birthDate: string | null
  deathDate: string | null
  booksCount: number
  inLibrary: number
  myAverage: number | null
  following: boolean
  notify: boolean
  toGo: number
  books: AuthorBook[]
}

export interface ReviewWarning {
  topic: WarningTopic
  strength: WarningStrength
}

export interface BookReview {
  rating: number | null
  text: string
  spoiler: boolean
  /** At most three, in the order in which the reader chose them. */
  moods: Mood[]
  pace: Pace | null
  drivenBy: DrivenBy | null
  visibility: Visibility
  warnings: ReviewWarning[]
}

/** The widest audience that a review can have, given the privacy of the reader's reviews and of the book. */
export interface ReviewAudience {
  most: Visibility
}

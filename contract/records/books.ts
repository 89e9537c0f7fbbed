import type {
  CoverChoiceKind, DrivenBy, Format, Genre, MainGenre, Mood, Pace, Status, Visibility, WarningStrength, WarningTopic,
} from '../keys'
import type { Colour, Day, Id, Instant } from './values'

export interface AuthorRef {
  id: Id
  name: string
}

/** The cover under which this reader sees a work, and its main colour. */
export interface CoverView {
  coverUrl: string | null
  coverTint: Colour | null
}

/** A work of the catalogue, seen by one reader. */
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
  /** What readers warn of and this one would rather avoid; told where books are found and added. */
  avoid?: WarningTopic[]
}

/** One reading of one work by one reader; a re-reading is a UserBook of its own. */
export interface UserBook {
  id: Id
  book: Book
  status: Status
  format: Format | null
  progressPage: number
  /** The reader's own page count; null means the work's. */
  pageCount: number | null
  percent: number
  rating: number | null
  startedOn: Day | null
  finishedOn: Day | null
  rereadIndex: number
  coverColor: Colour | null
  /** Marked so by the reader. */
  private: boolean
  /** False also for a book on a private shelf: pictures to share leave it out. Older servers don't tell. */
  shareable?: boolean
  /** The place in the manual order of the tab asked for; null elsewhere. */
  position: number | null
  genres: Genre[]
  tags: string[]
  hasReview: boolean
  minutesTotal: number
  /** How fast it is read; null until something was read with minutes and pages. */
  secondsPerPage: number | null
  lastReadAt: Instant | null
  createdAt: Instant
  updatedAt: Instant
}

/** The flat form in challenges, statistics, top 5 and year review. */
export interface BookBrief extends CoverView {
  userBookId: Id
  workId: Id
  title: string
  author: string | null
  finishedOn: Day | null
  rating: number | null
  genre: MainGenre
  pages: number | null
  /** From start to finish, both counted. */
  days: number | null
  /** False when only its reader sees it: pictures to share leave it out. Older servers don't tell. */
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
  /** A corrected search text that has results. */
  suggestion: string | null
  /** A second pass in the outside catalogue can bring more. */
  pending: boolean
}

export interface BookCover extends CoverView {
  id: Id
}

export interface EditionCover {
  id: Id
  coverUrl: string
  publisher: string | null
  /** A three-letter library code or a two-letter code. */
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
  /** Free text; its first run of three or four digits is the year. */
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
  /** In the order picked, at most three. */
  moods: Mood[]
  pace: Pace | null
  drivenBy: DrivenBy | null
  visibility: Visibility
  warnings: ReviewWarning[]
}

/** Who can see a review at most, whatever it says itself: reviews in general or its book may be for fewer. */
export interface ReviewAudience {
  most: Visibility
}

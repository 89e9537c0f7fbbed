import { sql } from 'drizzle-orm'
import {
  boolean, doublePrecision, index, integer, jsonb, pgTable, primaryKey, real, text, uniqueIndex, uuid,
} from 'drizzle-orm/pg-core'
import type {
  BingoTemplate, ChallengeKind, DrivenBy, Format, Genre, ImportSource, Mood, Pace, Season, Status, Visibility,
} from '@contract/keys'
import type { ReviewWarning } from '@contract/records'
import { users } from './account'
import { works } from './books'
import { day, id, instant, defaultNow } from './columns'

/** One reading of one work; a re-reading is a row of its own. */
export const userBooks = pgTable('user_books', {
  id: id(),
  userId: uuid('user_id').notNull().references(() => users.id, { onDelete: 'cascade' }),
  workId: uuid('work_id').notNull().references(() => works.id),
  /** Under which the work came to the reader's shelves; a trigger gives it to every reading of the work. */
  title: text('title'),
  status: text('status').$type<Status>().notNull(),
  format: text('format').$type<Format>(),
  progressPage: integer('progress_page').notNull().default(0),
  pageCount: integer('page_count'),
  percent: real('percent').notNull().default(0),
  rating: real('rating'),
  startedOn: day('started_on'),
  finishedOn: day('finished_on'),
  rereadIndex: integer('reread_index').notNull().default(0),
  coverColor: text('cover_color'),
  private: boolean('private').notNull().default(false),
  privateAt: instant('private_at'),

  /** Progress before the book was marked as read; comes back when the mark is taken off. */
  pageBefore: integer('page_before'),
  percentBefore: real('percent_before'),
  addedOn: day('added_on').notNull(),
  /** Kept when the book leaves the pile. */
  tbrOn: day('tbr_on'),
  startedFromTbrOn: day('started_from_tbr_on'),
  scanned: boolean('scanned').notNull().default(false),
  imported: boolean('imported').notNull().default(false),
  /** On which it ended, as imports have told: they mean this reading, whatever has been put right since. */
  toldDays: day('told_days').array().notNull().default([]),

  lastReadAt: instant('last_read_at'),
  /** Null also when it came into the library as one given up. */
  gaveUpAt: instant('gave_up_at'),
  /** When it was marked as read, whatever day that gave; null also when it came into the library as one read. */
  markedReadAt: instant('marked_read_at'),
  createdAt: defaultNow('created_at'),
  updatedAt: defaultNow('updated_at'),

  /** Kept by triggers, never written: the strictest level of the shelves it stands on, the reading time, ... */
  level: text('level').$type<Visibility>().notNull().default('private'),
  secondsRead: integer('seconds_read').notNull().default(0),
  /** ... how long a page takes, where both are known, ... */
  secondsPerPage: real('seconds_per_page'),
  /** ... whether it is the reader's newest reading of the work, ... */
  newest: boolean('newest').notNull().default(true),
  /** ... and what figures ask of thousands of books at once: the reader's own page count, else the work's, ... */
  totalPages: integer('total_pages'),
  /** ... and the work's main genre and first author. */
  mainGenre: text('main_genre').$type<Genre>(),
  firstAuthor: uuid('first_author'),
}, table => [
  uniqueIndex('user_books_reading').on(table.userId, table.workId, table.rereadIndex),
  index('user_books_status').on(table.userId, table.status),
  index('user_books_finished').on(table.userId, table.finishedOn),
  index('user_books_work').on(table.workId),
  // How many readers a work has is asked for every work that is found or suggested, and who they are for tips.
  index('user_books_readers').on(table.workId, table.userId)
    .where(sql`${table.newest} and ${table.level} in ('everyone', 'friends')`),
  // Tips look for what each friend has read lately.
  index('user_books_latest').on(table.userId, sql`greatest(${table.lastReadAt}, ${table.updatedAt}) desc`, table.workId)
    .where(sql`${table.newest}`),
  // The tasks of a season ask which books came off the pile.
  index('user_books_begun').on(table.userId, table.startedFromTbrOn).where(sql`${table.startedFromTbrOn} is not null`),
])

/** The rating stands on the user book, where both screens change it. */
export const reviews = pgTable('reviews', {
  userBookId: uuid('user_book_id').primaryKey().references(() => userBooks.id, { onDelete: 'cascade' }),
  text: text('text').notNull(),
  spoiler: boolean('spoiler').notNull(),
  moods: text('moods').array().$type<Mood[]>().notNull().default(sql`'{}'`),
  pace: text('pace').$type<Pace>(),
  drivenBy: text('driven_by').$type<DrivenBy>(),
  visibility: text('visibility').$type<Visibility>().notNull(),
  warnings: jsonb('warnings').$type<ReviewWarning[]>().notNull().default([]),
  createdAt: defaultNow('created_at'),
  updatedAt: defaultNow('updated_at'),
  /** Kept by a trigger, never written: the work, where the review warns of something. */
  warnedWork: uuid('warned_work'),
}, table => [
  // Search asks it for every work that it finds.
  index('reviews_warned').on(table.warnedWork).where(sql`${table.warnedWork} is not null`),
])

/** Every piece of reading. A timed session keeps the id that the client gave it. */
export const readingLog = pgTable('reading_log', {
  id: id(),
  userId: uuid('user_id').notNull().references(() => users.id, { onDelete: 'cascade' }),
  userBookId: uuid('user_book_id').notNull().references(() => userBooks.id, { onDelete: 'cascade' }),
  timed: boolean('timed').notNull(),
  day: day('day').notNull(),
  seconds: integer('seconds').notNull(),
  /** When the session began; for plain progress the moment of the call. */
  at: instant('at').notNull(),
  /** The hour at which a timed session began, by the clock of the place where it was read. */
  hour: integer('hour'),
  /** For what was read before midnight: the session that went on after it, ... */
  partOf: uuid('part_of'),
  /** ... which tells here how much that was. */
  earlierSeconds: integer('earlier_seconds').notNull().default(0),
  startPage: integer('start_page').notNull().default(0),
  /** Where its reader last said to be: on a page or, in a book without any, at a percentage. */
  savedPage: integer('saved_page'),
  savedPercent: doublePrecision('saved_percent'),
  /** Which save of a session said so, by the device's own count. */
  savedAs: integer('saved_as'),
  /** Since when the book stands there. Null when it stayed where it was. */
  placedAt: instant('placed_at'),
  createdAt: defaultNow('created_at'),

  /** Kept by triggers, never written: the page that it came to, with all that has been put right since, ... */
  endPage: integer('end_page'),
  /** ... the pages that nothing had reached before it, ... */
  pages: integer('pages').notNull().default(0),
  /** ... and whether the book came further with it, be it by a percentage. */
  progressed: boolean('progressed').notNull().default(false),
}, table => [
  // Tells the hours of ten years without a look at the rows.
  index('reading_log_day')
    .on(table.userId, table.day, table.seconds, table.timed, table.hour, table.earlierSeconds),
  index('reading_log_book').on(table.userBookId),
])

/** An earned stamp is never taken away. */
export const stamps = pgTable('stamps', {
  userId: uuid('user_id').notNull().references(() => users.id, { onDelete: 'cascade' }),
  day: day('day').notNull(),
  earnedAt: defaultNow('earned_at'),
}, table => [primaryKey({ columns: [table.userId, table.day] })])

/** The book that the reader chose for a day. */
export const dayBooks = pgTable('day_books', {
  userId: uuid('user_id').notNull().references(() => users.id, { onDelete: 'cascade' }),
  day: day('day').notNull(),
  userBookId: uuid('user_book_id').notNull().references(() => userBooks.id, { onDelete: 'cascade' }),
}, table => [primaryKey({ columns: [table.userId, table.day] }), index('day_books_book').on(table.userBookId)])

/** A level once earned stays. */
export const badgeLevels = pgTable('badge_levels', {
  userId: uuid('user_id').notNull().references(() => users.id, { onDelete: 'cascade' }),
  key: text('key').notNull(),
  family: text('family').notNull(),
  earnedAt: defaultNow('earned_at'),
  fromImport: boolean('from_import').notNull().default(false),
  /** A book or a review that only the reader sees earned it: friends don't hear of it. */
  fromPrivate: boolean('from_private').notNull().default(false),
  /** The session that earned it, so that a repeated call can answer it again. */
  sessionId: uuid('session_id'),
  announcedAt: instant('announced_at'),
  seenAt: instant('seen_at'),
}, table => [primaryKey({ columns: [table.userId, table.key] })])

export const yearGoals = pgTable('year_goals', {
  userId: uuid('user_id').notNull().references(() => users.id, { onDelete: 'cascade' }),
  year: integer('year').notNull(),
  booksPerYear: integer('books_per_year'),
  pagesPerWeek: integer('pages_per_week'),
}, table => [primaryKey({ columns: [table.userId, table.year] })])

/** The books that a reader put on the home screen. */
export const homeBooks = pgTable('home_books', {
  userId: uuid('user_id').notNull().references(() => users.id, { onDelete: 'cascade' }),
  place: integer('place').notNull(),
  userBookId: uuid('user_book_id').notNull().references(() => userBooks.id, { onDelete: 'cascade' }),
}, table => [primaryKey({ columns: [table.userId, table.place] }), index('home_books_book').on(table.userBookId)])

export const customShelves = pgTable('custom_shelves', {
  id: id(),
  userId: uuid('user_id').notNull().references(() => users.id, { onDelete: 'cascade' }),
  name: text('name').notNull(),
  /** Null follows the bookcase. */
  level: text('level').$type<Visibility>(),
  createdAt: defaultNow('created_at'),
}, table => [index('custom_shelves_user').on(table.userId)])

export const shelfBooks = pgTable('shelf_books', {
  shelfId: uuid('shelf_id').notNull().references(() => customShelves.id, { onDelete: 'cascade' }),
  userBookId: uuid('user_book_id').notNull().references(() => userBooks.id, { onDelete: 'cascade' }),
  place: integer('place').notNull(),
}, table => [primaryKey({ columns: [table.shelfId, table.userBookId] }), index('shelf_books_book').on(table.userBookId)])

/** Places by hand, one set for each tab; `tab` is a built-in key or the id of an own shelf. */
export const shelfPlaces = pgTable('shelf_places', {
  userId: uuid('user_id').notNull().references(() => users.id, { onDelete: 'cascade' }),
  tab: text('tab').notNull(),
  userBookId: uuid('user_book_id').notNull().references(() => userBooks.id, { onDelete: 'cascade' }),
  place: integer('place').notNull(),
}, table => [primaryKey({ columns: [table.userId, table.tab, table.userBookId] }), index('shelf_places_book').on(table.userBookId)])

/** The public link; switched off by deleting the row. */
export const shareLinks = pgTable('share_links', {
  userId: uuid('user_id').primaryKey().references(() => users.id, { onDelete: 'cascade' }),
  token: text('token').notNull(),
  createdAt: defaultNow('created_at'),
}, table => [uniqueIndex('share_links_token').on(table.token)])

export const challenges = pgTable('challenges', {
  id: id(),
  userId: uuid('user_id').notNull().references(() => users.id, { onDelete: 'cascade' }),
  kind: text('kind').$type<ChallengeKind>().notNull(),
  year: integer('year').notNull(),
  template: text('template').$type<BingoTemplate>(),
  season: text('season').$type<Season>(),
  custom: text('custom').array(),
  skipArticles: boolean('skip_articles').notNull().default(true),
  archivedAt: instant('archived_at'),
  createdAt: defaultNow('created_at'),
}, table => [index('challenges_user').on(table.userId, table.year)])

/** Places filled by hand; everything else on a board follows from the finished books. */
export const challengePicks = pgTable('challenge_picks', {
  challengeId: uuid('challenge_id').notNull().references(() => challenges.id, { onDelete: 'cascade' }),
  slot: text('slot').notNull(),
  userBookId: uuid('user_book_id').notNull().references(() => userBooks.id, { onDelete: 'cascade' }),
}, table => [primaryKey({ columns: [table.challengeId, table.slot] }), index('challenge_picks_book').on(table.userBookId)])

/** A year that has a row was saved, also when its list is empty. */
export const top5Years = pgTable('top5_years', {
  userId: uuid('user_id').notNull().references(() => users.id, { onDelete: 'cascade' }),
  year: integer('year').notNull(),
  savedAt: defaultNow('saved_at'),
}, table => [primaryKey({ columns: [table.userId, table.year] })])

export const top5Books = pgTable('top5_books', {
  userId: uuid('user_id').notNull().references(() => users.id, { onDelete: 'cascade' }),
  year: integer('year').notNull(),
  place: integer('place').notNull(),
  userBookId: uuid('user_book_id').notNull().references(() => userBooks.id, { onDelete: 'cascade' }),
}, table => [primaryKey({ columns: [table.userId, table.year, table.place] }), index('top5_books_book').on(table.userBookId)])

export interface ImportedRow {
  title: string
  /** The series that it belongs to, and its place there: Harbour Nights, #1 */
  series?: string
  authors: string[]
  isbn: string | null
  status: Status
  rating: number | null
  /** Each range is a reading of its own. */
  readings: { startedOn: string | null, finishedOn: string | null }[]
  addedOn: string | null
  format: Format
  review: string
  /** The review, or a part of it, was hidden there from those who haven't read the book. */
  spoiler?: boolean
  /** Names of own shelves. */
  shelves?: string[]
  /** Of the copy and its first edition; for a work that nobody else knows. */
  pages?: number
  year?: number
}

export const importJobs = pgTable('import_jobs', {
  id: id(),
  userId: uuid('user_id').notNull().references(() => users.id, { onDelete: 'cascade' }),
  source: text('source').$type<ImportSource>().notNull(),
  attempts: integer('attempts').notNull().default(0),
  nextAttemptAt: instant('next_attempt_at'),
  /** The server that works on it renews this; an old one means that it died. */
  workedAt: instant('worked_at'),
  committedAt: instant('committed_at'),
  /** While its books are put onto the shelves; an old one means that the server died. */
  committingAt: instant('committing_at'),
  createdAt: defaultNow('created_at'),
}, table => [index('import_jobs_user').on(table.userId)])

export const importRows = pgTable('import_rows', {
  jobId: uuid('job_id').notNull().references(() => importJobs.id, { onDelete: 'cascade' }),
  place: integer('place').notNull(),
  row: jsonb('row').$type<ImportedRow>().notNull(),
  state: text('state').$type<'pending' | 'retrying' | 'found' | 'review' | 'missing' | 'added'>().notNull().default('pending'),
  workId: uuid('work_id').references(() => works.id, { onDelete: 'set null' }),
}, table => [primaryKey({ columns: [table.jobId, table.place] })])

import { sql } from 'drizzle-orm'
import {
  boolean, doublePrecision, index, integer, jsonb, pgTable, primaryKey, real, text, uniqueIndex, uuid,
} from 'drizzle-orm/pg-core'
import type {
  BingoTemplate, ChallengeKind, DrivenBy, Format, Genre, ImportSource, Mood, Pace, Season, Status, Visibility,
} from '@contract/keys'
import type { ReviewWarning } from '@contract/records'
import { now } from '../../clock'
import { users } from './account'
import { works } from './books'
import { day, id, instant, defaultNow } from './columns'

/** A reading of a work. Each reread has its own row. */
export const userBooks = pgTable('user_books', {
  id: id(),
  userId: uuid('user_id').notNull().references(() => users.id, { onDelete: 'cascade' }),
  workId: uuid('work_id').notNull().references(() => works.id),
  /** The title under which the reader added the work. A trigger copies it to rereads. */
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

  /** Progress before the book was marked as read, restored if this is undone. */
  pageBefore: integer('page_before'),
  percentBefore: real('percent_before'),
  addedOn: day('added_on').notNull(),
  /** When the book was put on the TBR shelf. Kept when it moves on. */
  tbrOn: day('tbr_on'),
  startedFromTbrOn: day('started_from_tbr_on'),
  scanned: boolean('scanned').notNull().default(false),
  imported: boolean('imported').notNull().default(false),
  /** The end dates of this reading in imports. The next import finds it by them, even if `finishedOn` changes. */
  toldDays: day('told_days').array().notNull().default([]),

  lastReadAt: instant('last_read_at'),
  /** When the book was given up. Null if it was added as DNF. */
  gaveUpAt: instant('gave_up_at'),
  /** When the book was marked as read, whatever `finishedOn` says. Null if it was added as read. */
  markedReadAt: instant('marked_read_at'),
  createdAt: defaultNow('created_at'),
  /**
   * When the reader last changed the reading. If this equals `createdAt`, the reader hasn't changed it since it was
   * added, so imports may still correct the rating and page count that an earlier import set. `$onUpdate` doesn't apply
   * in `sql` and `updateMany`, so changes by the reader must set this column there.
   */
  updatedAt: defaultNow('updated_at').$onUpdate(now),

  /** The strictest visibility of the book and its shelves. Triggers fill this column and all that follow. */
  level: text('level').$type<Visibility>().notNull().default('private'),
  secondsRead: integer('seconds_read').notNull().default(0),
  /** The reading time per page. Null if the time or the pages are unknown. */
  secondsPerPage: real('seconds_per_page'),
  /** Whether this is the reader's newest reading of the work. */
  newest: boolean('newest').notNull().default(true),
  /** The page count of the reader's edition, or else of the work. It is copied here to speed up statistics. */
  totalPages: integer('total_pages'),
  /** The work's main genre and first author, copied here to speed up statistics. */
  mainGenre: text('main_genre').$type<Genre>(),
  firstAuthor: uuid('first_author'),
}, table => [
  uniqueIndex('user_books_reading').on(table.userId, table.workId, table.rereadIndex),
  index('user_books_status').on(table.userId, table.status),
  index('user_books_finished').on(table.userId, table.finishedOn),
  index('user_books_work').on(table.workId),
  // Search results and recommendations show the number of readers of each work.
  index('user_books_readers').on(table.workId, table.userId)
    .where(sql`${table.newest} and ${table.level} in ('everyone', 'friends')`),
  // Recommendations use the latest books of each friend.
  index('user_books_latest').on(table.userId, sql`greatest(${table.lastReadAt}, ${table.updatedAt}) desc`, table.workId)
    .where(sql`${table.newest}`),
  // Season tasks count books that were started from the TBR shelf.
  index('user_books_begun').on(table.userId, table.startedFromTbrOn).where(sql`${table.startedFromTbrOn} is not null`),
])

/** The review of a reading. Its rating is in `user_books`, since readers can also rate without a review. */
export const reviews = pgTable('reviews', {
  userBookId: uuid('user_book_id').primaryKey().references(() => userBooks.id, { onDelete: 'cascade' }),
  text: text('text').notNull(),
  spoiler: boolean('spoiler').notNull(),
  moods: text('moods').array().$type<Mood[]>().notNull().default(sql`'{}'`),
  pace: text('pace').$type<Pace>(),
  drivenBy: text('driven_by').$type<DrivenBy>(),
  visibility: text('visibility').$type<Visibility>().notNull(),
  warnings: jsonb('warnings').$type<ReviewWarning[]>().notNull().default([]),
  /** Whether the review is from an import and the reader hasn't posted it in Ruvo since. False for older imports. */
  imported: boolean('imported').notNull().default(false),
  createdAt: defaultNow('created_at'),
  updatedAt: defaultNow('updated_at'),
  /** The work, if the review contains warnings. A trigger fills this column. */
  warnedWork: uuid('warned_work'),
}, table => [
  // Searches check each result for warnings.
  index('reviews_warned').on(table.warnedWork).where(sql`${table.warnedWork} is not null`),
])

/** Reading sessions and other progress. The client sets the id of timed sessions. */
export const readingLog = pgTable('reading_log', {
  id: id(),
  userId: uuid('user_id').notNull().references(() => users.id, { onDelete: 'cascade' }),
  userBookId: uuid('user_book_id').notNull().references(() => userBooks.id, { onDelete: 'cascade' }),
  timed: boolean('timed').notNull(),
  day: day('day').notNull(),
  seconds: integer('seconds').notNull(),
  /** The start of the session. For progress without a timer, the time of its entry. */
  at: instant('at').notNull(),
  /** The hour in which a timed session started, in the reader's time zone at that time. */
  hour: integer('hour'),
  /** If a session crosses midnight, each earlier day has its own row, which refers to the session here. */
  partOf: uuid('part_of'),
  /** The reading time in these earlier rows, stored with the session. */
  earlierSeconds: integer('earlier_seconds').notNull().default(0),
  startPage: integer('start_page').notNull().default(0),
  /** The position that the reader entered last: a page, or a percentage if the book has no page count. */
  savedPage: integer('saved_page'),
  savedPercent: doublePrecision('saved_percent'),
  /** The device's number for this save of the session. Saves with a lower number arrive late and are ignored. */
  savedAs: integer('saved_as'),
  /** When the book reached this position. Null if its position didn't change. */
  placedAt: instant('placed_at'),
  createdAt: defaultNow('created_at'),

  /** The page reached, with later corrections. Triggers fill this column and all that follow. */
  endPage: integer('end_page'),
  /** The number of pages that no earlier entry had reached. */
  pages: integer('pages').notNull().default(0),
  /** Whether the reader got further, in pages or as a percentage. */
  progressed: boolean('progressed').notNull().default(false),
}, table => [
  // Contains all columns for statistics of reading time, so that they don't read the rows.
  index('reading_log_day')
    .on(table.userId, table.day, table.seconds, table.timed, table.hour, table.earlierSeconds),
  index('reading_log_book').on(table.userBookId),
])

/** Stamps are never removed, even if the reading time is corrected later. */
export const stamps = pgTable('stamps', {
  userId: uuid('user_id').notNull().references(() => users.id, { onDelete: 'cascade' }),
  day: day('day').notNull(),
  earnedAt: defaultNow('earned_at'),
}, table => [primaryKey({ columns: [table.userId, table.day] })])

/** The book that the reader chose for the stamp of a day. */
export const dayBooks = pgTable('day_books', {
  userId: uuid('user_id').notNull().references(() => users.id, { onDelete: 'cascade' }),
  day: day('day').notNull(),
  userBookId: uuid('user_book_id').notNull().references(() => userBooks.id, { onDelete: 'cascade' }),
}, table => [primaryKey({ columns: [table.userId, table.day] }), index('day_books_book').on(table.userBookId)])

/** The badge levels that readers have earned. They are never removed. */
export const badgeLevels = pgTable('badge_levels', {
  userId: uuid('user_id').notNull().references(() => users.id, { onDelete: 'cascade' }),
  key: text('key').notNull(),
  family: text('family').notNull(),
  earnedAt: defaultNow('earned_at'),
  fromImport: boolean('from_import').notNull().default(false),
  /** Whether a private book or review earned the level. Friends aren't notified of it. */
  fromPrivate: boolean('from_private').notNull().default(false),
  /** The session that earned the level, so that a repeated request returns it again. */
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

/** The books that a reader has chosen for the home screen. */
export const homeBooks = pgTable('home_books', {
  userId: uuid('user_id').notNull().references(() => users.id, { onDelete: 'cascade' }),
  place: integer('place').notNull(),
  userBookId: uuid('user_book_id').notNull().references(() => userBooks.id, { onDelete: 'cascade' }),
}, table => [primaryKey({ columns: [table.userId, table.place] }), index('home_books_book').on(table.userBookId)])

export const customShelves = pgTable('custom_shelves', {
  id: id(),
  userId: uuid('user_id').notNull().references(() => users.id, { onDelete: 'cascade' }),
  name: text('name').notNull(),
  /** If it is null, the reader's `shelvesVisibility` applies. */
  level: text('level').$type<Visibility>(),
  createdAt: defaultNow('created_at'),
}, table => [index('custom_shelves_user').on(table.userId)])

export const shelfBooks = pgTable('shelf_books', {
  shelfId: uuid('shelf_id').notNull().references(() => customShelves.id, { onDelete: 'cascade' }),
  userBookId: uuid('user_book_id').notNull().references(() => userBooks.id, { onDelete: 'cascade' }),
  place: integer('place').notNull(),
}, table => [primaryKey({ columns: [table.shelfId, table.userBookId] }), index('shelf_books_book').on(table.userBookId)])

/** The manual order of books on each shelf. `tab` is the key of a built-in shelf or the id of a custom one. */
export const shelfPlaces = pgTable('shelf_places', {
  userId: uuid('user_id').notNull().references(() => users.id, { onDelete: 'cascade' }),
  tab: text('tab').notNull(),
  userBookId: uuid('user_book_id').notNull().references(() => userBooks.id, { onDelete: 'cascade' }),
  place: integer('place').notNull(),
}, table => [primaryKey({ columns: [table.userId, table.tab, table.userBookId] }), index('shelf_places_book').on(table.userBookId)])

/** The public link to a reader's bookcase. Without a row, it is turned off. */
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

/** Books that readers chose for a slot of a challenge. Many of the other slots are filled automatically. */
export const challengePicks = pgTable('challenge_picks', {
  challengeId: uuid('challenge_id').notNull().references(() => challenges.id, { onDelete: 'cascade' }),
  slot: text('slot').notNull(),
  userBookId: uuid('user_book_id').notNull().references(() => userBooks.id, { onDelete: 'cascade' }),
}, table => [primaryKey({ columns: [table.challengeId, table.slot] }), index('challenge_picks_book').on(table.userBookId)])

/** The years for which a reader has saved a top 5, even an empty one. */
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
  /** The series and the number in it, such as "Harbour Nights, #1". */
  series?: string
  authors: string[]
  isbn: string | null
  status: Status
  rating: number | null
  /** The dates of each reading. */
  readings: { startedOn: string | null, finishedOn: string | null }[]
  addedOn: string | null
  /** Null if the file doesn't name a format. */
  format: Format | null
  review: string
  moods?: Mood[]
  pace?: Pace | null
  drivenBy?: DrivenBy | null
  /** Whether the review, or a part of it, was marked as a spoiler. */
  spoiler?: boolean
  /** The names of custom shelves. */
  shelves?: string[]
  /** Page count and year of first publication, for works that aren't in the catalogue. */
  pages?: number
  year?: number
}

export const importJobs = pgTable('import_jobs', {
  id: id(),
  userId: uuid('user_id').notNull().references(() => users.id, { onDelete: 'cascade' }),
  source: text('source').$type<ImportSource>().notNull(),
  attempts: integer('attempts').notNull().default(0),
  nextAttemptAt: instant('next_attempt_at'),
  /** The server that matches the books updates this. If it is old, another server takes over. */
  workedAt: instant('worked_at'),
  committedAt: instant('committed_at'),
  /** Set while the books are added to the library. If it is old, the server has crashed. */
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

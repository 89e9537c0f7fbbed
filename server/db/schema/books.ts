import { sql } from 'drizzle-orm'
import {
  boolean, index, integer, json, jsonb, pgTable, primaryKey, real, text, uniqueIndex, uuid,
} from 'drizzle-orm/pg-core'
import type { CoverChoiceKind, CoverReportReason, Genre, Locale } from '@contract/keys'
import type { AuthorRef } from '@contract/records'
import { users } from './account'
import { bytes, id, instant, defaultNow } from './columns'

export type PictureKind = 'cover' | 'photo' | 'avatar'

/** Pictures never change. A new one gets a new file name, so that URLs can be cached forever. */
export const pictures = pgTable('pictures', {
  id: id(),
  /** An unguessable file name with its extension, used in the URL. */
  file: text('file').notNull(),
  kind: text('kind').$type<PictureKind>().notNull(),
  /** The owner of a photo. Null for covers from the catalogue. */
  userId: uuid('user_id').references(() => users.id, { onDelete: 'cascade' }),
  tint: text('tint'),
  createdAt: defaultNow('created_at'),
}, table => [uniqueIndex('pictures_file').on(table.file), index('pictures_user').on(table.userId)])

export const pictureSizes = pgTable('picture_sizes', {
  pictureId: uuid('picture_id').notNull().references(() => pictures.id, { onDelete: 'cascade' }),
  width: integer('width').notNull(),
  type: text('type').notNull(),
  data: bytes('data').notNull(),
}, table => [primaryKey({ columns: [table.pictureId, table.width] })])

export const authors = pgTable('authors', {
  id: id(),
  name: text('name').notNull(),
  /** The result of `author_key(name)`, which identifies an author. */
  key: text('key').notNull(),
  birthDate: text('birth_date'),
  deathDate: text('death_date'),
  /** The author's key in the outside catalogue. */
  outsideKey: text('outside_key'),
}, table => [
  uniqueIndex('authors_key').on(table.key),
  // Imports search for authors by surname, since first names are often abbreviated.
  index('authors_surname').on(sql`regexp_replace(${table.key}, '^.* ', '')`),
])

/** Spellings of an author's name in other languages, as `author_key` returns them. */
export const authorSpellings = pgTable('author_spellings', {
  key: text('key').primaryKey(),
  authorId: uuid('author_id').notNull().references(() => authors.id, { onDelete: 'cascade' }),
}, table => [index('author_spellings_author').on(table.authorId)])

/** Titles of a work by language. */
export type Titles = Partial<Record<Locale, string>>

export const works = pgTable('works', {
  id: id(),
  title: text('title').notNull(),
  /** Titles for readers of each language. If one is missing, they see the English title or `title`. */
  titles: jsonb('titles').$type<Titles>().notNull().default({}),
  /** Additional titles for searches: former titles and the names of its series. */
  otherTitles: text('other_titles').array().notNull().default(sql`'{}'`),
  /** The names of the work's series in imported files, for searches. */
  series: text('series').array().notNull().default(sql`'{}'`),
  firstPublished: integer('first_published'),
  pages: integer('pages'),
  description: text('description'),
  genres: text('genres').array().$type<Genre[]>().notNull().default(sql`'{}'`),
  tags: text('tags').array().notNull().default(sql`'{}'`),
  /** Two-letter codes of the languages in which the work was published. Empty if unknown. */
  languages: text('languages').array().notNull().default(sql`'{}'`),
  coverId: uuid('cover_id').references(() => pictures.id, { onDelete: 'set null' }),
  /** The work's key in the outside catalogue. */
  outsideKey: text('outside_key'),
  /** When the missing cover was looked up in the outside catalogue, which happens only once. */
  lookedUpAt: instant('looked_up_at'),
  /** The earliest time for the next lookup, if the catalogue was unavailable or refused the cover. */
  lookAgainAt: instant('look_again_at'),
  /** When description and editions were looked up, which happens when the work's page is first opened. */
  detailedAt: instant('detailed_at'),
  createdAt: defaultNow('created_at'),

  /** Triggers fill this column and all that follow. `isbn` is that of an edition, `titleKey` is `search_key(title)`. */
  coverFile: text('cover_file'),
  coverTint: text('cover_tint'),
  authorRefs: json('author_refs').$type<AuthorRef[]>().notNull().default([]),
  byline: text('byline'),
  isbn: text('isbn'),
  titleKey: text('title_key').notNull().default(''),
  /** All titles of the work and the names of its series and authors, for searches. */
  searchText: text('search_text').notNull().default(''),
}, table => [
  index('works_title_key').using('btree', table.titleKey.asc().op('text_pattern_ops')),
  index('works_search').using('gin', table.searchText.op('gin_trgm_ops')),
  // Recommendations also use the index `works_of_genres`, which drizzle can't express and only its migration defines.
  index('works_tags').using('gin', table.tags),
  uniqueIndex('works_outside').on(table.outsideKey).where(sql`${table.outsideKey} is not null`),
])

export const workAuthors = pgTable('work_authors', {
  workId: uuid('work_id').notNull().references(() => works.id, { onDelete: 'cascade' }),
  authorId: uuid('author_id').notNull().references(() => authors.id, { onDelete: 'cascade' }),
  /** The author's position in the credits, starting with 0. */
  place: integer('place').notNull(),
}, table => [primaryKey({ columns: [table.workId, table.place] }), index('work_authors_author').on(table.authorId)])

export const editions = pgTable('editions', {
  id: id(),
  workId: uuid('work_id').notNull().references(() => works.id, { onDelete: 'cascade' }),
  /** The same ISBN in both formats, if both exist. */
  isbn13: text('isbn13'),
  isbn10: text('isbn10'),
  /** Whether the ISBN was only typed by a reader, and may belong to another book. */
  typed: boolean('typed').notNull().default(false),
  publisher: text('publisher'),
  language: text('language'),
  year: integer('year'),
  pages: integer('pages'),
  coverId: uuid('cover_id').references(() => pictures.id, { onDelete: 'set null' }),
  outsideKey: text('outside_key'),
}, table => [
  index('editions_work').on(table.workId),
  uniqueIndex('editions_isbn13').on(table.isbn13).where(sql`${table.isbn13} is not null`),
  index('editions_isbn10').on(table.isbn10).where(sql`${table.isbn10} is not null`),
])

/**
 * Each reader's rating of a work: that of the newest rated reading, or else the quick rating. Triggers fill this table.
 * `counts` is false for ratings that only their owner may see.
 */
export const workRatings = pgTable('work_ratings', {
  workId: uuid('work_id').notNull().references(() => works.id, { onDelete: 'cascade' }),
  userId: uuid('user_id').notNull().references(() => users.id, { onDelete: 'cascade' }),
  rating: real('rating').notNull(),
  counts: boolean('counts').notNull(),
}, table => [
  primaryKey({ columns: [table.workId, table.userId] }),
  // Both indexes contain the rating, since recommendations read thousands of them.
  index('work_ratings_work').on(table.workId, table.rating).where(sql`${table.counts}`),
  index('work_ratings_user').on(table.userId, table.workId, table.rating, table.counts),
])

/** The cover that a reader has chosen for a work. Without a row, it is the work's own cover. */
export const coverChoices = pgTable('cover_choices', {
  userId: uuid('user_id').notNull().references(() => users.id, { onDelete: 'cascade' }),
  workId: uuid('work_id').notNull().references(() => works.id, { onDelete: 'cascade' }),
  choice: text('choice').$type<CoverChoiceKind>().notNull().default('work'),
  editionId: uuid('edition_id').references(() => editions.id, { onDelete: 'set null' }),
  /** The reader's photo, kept even if another cover is chosen. */
  photoId: uuid('photo_id').references(() => pictures.id, { onDelete: 'set null' }),
}, table => [primaryKey({ columns: [table.userId, table.workId] })])

export const coverReports = pgTable('cover_reports', {
  id: id(),
  userId: uuid('user_id').notNull().references(() => users.id, { onDelete: 'cascade' }),
  workId: uuid('work_id').notNull().references(() => works.id, { onDelete: 'cascade' }),
  pictureId: uuid('picture_id').notNull().references(() => pictures.id, { onDelete: 'cascade' }),
  reason: text('reason').$type<CoverReportReason>().notNull(),
  note: text('note'),
  /** Whether to show the reader no cover until the report is closed. */
  plain: boolean('plain').notNull(),
  createdAt: defaultNow('created_at'),
  /** Operators set this by hand to close a report. */
  closedAt: instant('closed_at'),
}, table => [
  uniqueIndex('cover_reports_open').on(table.userId, table.pictureId).where(sql`${table.closedAt} is null`),
  index('cover_reports_work').on(table.userId, table.workId),
])

export const authorFollows = pgTable('author_follows', {
  userId: uuid('user_id').notNull().references(() => users.id, { onDelete: 'cascade' }),
  authorId: uuid('author_id').notNull().references(() => authors.id, { onDelete: 'cascade' }),
  notify: boolean('notify').notNull(),
  /** Only books that are added after this time cause a notification. */
  notifySince: defaultNow('notify_since'),
}, table => [primaryKey({ columns: [table.userId, table.authorId] }), index('author_follows_author').on(table.authorId)])

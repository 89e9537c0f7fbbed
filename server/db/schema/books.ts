import { sql } from 'drizzle-orm'
import {
  boolean, index, integer, json, jsonb, pgTable, primaryKey, real, text, uniqueIndex, uuid,
} from 'drizzle-orm/pg-core'
import type { CoverChoiceKind, CoverReportReason, Genre, Locale } from '@contract/keys'
import type { AuthorRef } from '@contract/records'
import { users } from './account'
import { bytes, id, instant, defaultNow } from './columns'

export type PictureKind = 'cover' | 'photo' | 'avatar'

/** A picture is never changed: a new one gets a new file name, so that addresses may be cached for ever. */
export const pictures = pgTable('pictures', {
  id: id(),
  /** Unguessable, with its ending: the last part of the address. */
  file: text('file').notNull(),
  kind: text('kind').$type<PictureKind>().notNull(),
  /** The reader whose photo it is; covers of the catalogue belong to nobody. */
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
  /** The name as `author_key` writes it: one author a key. */
  key: text('key').notNull(),
  birthDate: text('birth_date'),
  deathDate: text('death_date'),
  /** The author's key in the outside catalogue. */
  outsideKey: text('outside_key'),
}, table => [
  uniqueIndex('authors_key').on(table.key),
  // An import looks for the works of its authors by surname, since first names are often shortened.
  index('authors_surname').on(sql`regexp_replace(${table.key}, '^.* ', '')`),
])

/** Names under which readers of other languages know an author, each as `author_key` writes it. */
export const authorSpellings = pgTable('author_spellings', {
  key: text('key').primaryKey(),
  authorId: uuid('author_id').notNull().references(() => authors.id, { onDelete: 'cascade' }),
}, table => [index('author_spellings_author').on(table.authorId)])

/** By language. */
export type Titles = Partial<Record<Locale, string>>

export const works = pgTable('works', {
  id: id(),
  title: text('title').notNull(),
  /** The titles that readers of a language know it by; where one is missing, they see the English or the main one. */
  titles: jsonb('titles').$type<Titles>().notNull().default({}),
  /** More titles by which it is found: former ones, and the names of its series. */
  otherTitles: text('other_titles').array().notNull().default(sql`'{}'`),
  firstPublished: integer('first_published'),
  pages: integer('pages'),
  description: text('description'),
  genres: text('genres').array().$type<Genre[]>().notNull().default(sql`'{}'`),
  tags: text('tags').array().notNull().default(sql`'{}'`),
  /** Two-letter codes of the languages it has been published in; empty: unknown. */
  languages: text('languages').array().notNull().default(sql`'{}'`),
  coverId: uuid('cover_id').references(() => pictures.id, { onDelete: 'set null' }),
  /** The work's key in the outside catalogue. */
  outsideKey: text('outside_key'),
  /** When the outside catalogue was asked for a missing cover: it is asked once. */
  lookedUpAt: instant('looked_up_at'),
  /** Before this moment it isn't asked again: it was away, or would not give its cover. */
  lookAgainAt: instant('look_again_at'),
  /** When it was asked for description and editions: as the work's page was first opened. */
  detailedAt: instant('detailed_at'),
  createdAt: defaultNow('created_at'),

  /** Kept by triggers, never written: the cover's file and colour, the authors in credit order, their names, ... */
  coverFile: text('cover_file'),
  coverTint: text('cover_tint'),
  authorRefs: json('author_refs').$type<AuthorRef[]>().notNull().default([]),
  byline: text('byline'),
  /** ... the number of an edition, the title as `search_key` writes it, and all titles and names that find the work. */
  isbn: text('isbn'),
  titleKey: text('title_key').notNull().default(''),
  searchText: text('search_text').notNull().default(''),
}, table => [
  index('works_title_key').using('btree', table.titleKey.asc().op('text_pattern_ops')),
  index('works_search').using('gin', table.searchText.op('gin_trgm_ops')),
  // With this one and `works_of_genres`, which only its migration can spell, tips are found among a hundred thousand.
  index('works_tags').using('gin', table.tags),
  uniqueIndex('works_outside').on(table.outsideKey).where(sql`${table.outsideKey} is not null`),
])

export const workAuthors = pgTable('work_authors', {
  workId: uuid('work_id').notNull().references(() => works.id, { onDelete: 'cascade' }),
  authorId: uuid('author_id').notNull().references(() => authors.id, { onDelete: 'cascade' }),
  /** In credit order, from 0. */
  place: integer('place').notNull(),
}, table => [primaryKey({ columns: [table.workId, table.place] }), index('work_authors_author').on(table.authorId)])

export const editions = pgTable('editions', {
  id: id(),
  workId: uuid('work_id').notNull().references(() => works.id, { onDelete: 'cascade' }),
  /** Both forms of one number, where both exist. */
  isbn13: text('isbn13'),
  isbn10: text('isbn10'),
  /** Nobody but a reader has told of the number: it may be another book's. */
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
 * What each reader gives each work: the rating of the newest rated reading, else the quick one. Kept by triggers, never
 * written. What only its owner sees does not count for others.
 */
export const workRatings = pgTable('work_ratings', {
  workId: uuid('work_id').notNull().references(() => works.id, { onDelete: 'cascade' }),
  userId: uuid('user_id').notNull().references(() => users.id, { onDelete: 'cascade' }),
  rating: real('rating').notNull(),
  counts: boolean('counts').notNull(),
}, table => [
  primaryKey({ columns: [table.workId, table.userId] }),
  // Both tell a rating without a look at its row: tips ask for thousands.
  index('work_ratings_work').on(table.workId, table.rating).where(sql`${table.counts}`),
  index('work_ratings_user').on(table.userId, table.workId, table.rating, table.counts),
])

/** The cover under which a reader wants to see a work; no row: the work's own. */
export const coverChoices = pgTable('cover_choices', {
  userId: uuid('user_id').notNull().references(() => users.id, { onDelete: 'cascade' }),
  workId: uuid('work_id').notNull().references(() => works.id, { onDelete: 'cascade' }),
  choice: text('choice').$type<CoverChoiceKind>().notNull().default('work'),
  editionId: uuid('edition_id').references(() => editions.id, { onDelete: 'set null' }),
  /** Stays when another cover is chosen. */
  photoId: uuid('photo_id').references(() => pictures.id, { onDelete: 'set null' }),
}, table => [primaryKey({ columns: [table.userId, table.workId] })])

export const coverReports = pgTable('cover_reports', {
  id: id(),
  userId: uuid('user_id').notNull().references(() => users.id, { onDelete: 'cascade' }),
  workId: uuid('work_id').notNull().references(() => works.id, { onDelete: 'cascade' }),
  pictureId: uuid('picture_id').notNull().references(() => pictures.id, { onDelete: 'cascade' }),
  reason: text('reason').$type<CoverReportReason>().notNull(),
  note: text('note'),
  /** The reader wants no cover until the report is closed. */
  plain: boolean('plain').notNull(),
  createdAt: defaultNow('created_at'),
  /** Set by the operator, by hand. */
  closedAt: instant('closed_at'),
}, table => [
  uniqueIndex('cover_reports_open').on(table.userId, table.pictureId).where(sql`${table.closedAt} is null`),
  index('cover_reports_work').on(table.userId, table.workId),
])

export const authorFollows = pgTable('author_follows', {
  userId: uuid('user_id').notNull().references(() => users.id, { onDelete: 'cascade' }),
  authorId: uuid('author_id').notNull().references(() => authors.id, { onDelete: 'cascade' }),
  notify: boolean('notify').notNull(),
  /** From when on new books are news. */
  notifySince: defaultNow('notify_since'),
}, table => [primaryKey({ columns: [table.userId, table.authorId] }), index('author_follows_author').on(table.authorId)])

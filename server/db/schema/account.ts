import { sql } from 'drizzle-orm'
import {
  boolean, index, integer, jsonb, pgTable, primaryKey, text, uniqueIndex, uuid,
} from 'drizzle-orm/pg-core'
import type {
  Appearance, CaseOrder, FeedbackKind, Genre, Locale, ShelfDisplay, ShelfSort, Skin, StampStyle, StreakKind, Threshold,
  Visibility, WarningDisplay, WarningTopic,
} from '@contract/keys'
import type { HomeBlock } from '@contract/records'
import { day, id, instant, defaultNow } from './columns'

export const users = pgTable('users', {
  id: id(),
  /** The email address and the username are stored in lower case. */
  email: text('email').notNull(),
  username: text('username').notNull(),
  displayName: text('display_name').notNull(),
  passwordHash: text('password_hash').notNull(),
  bio: text('bio'),
  instagram: text('instagram'),
  goodreads: text('goodreads'),
  avatarId: uuid('avatar_id'),
  timeZone: text('time_zone').notNull().default('UTC'),
  /** The language of the reader's device, used until the reader chooses one. */
  deviceLocale: text('device_locale').$type<Locale>(),
  createdAt: defaultNow('created_at'),
  emailChangedAt: defaultNow('email_changed_at'),
  passwordChangedAt: defaultNow('password_changed_at'),
  /** Operators set this by hand to block an account. */
  blockedAt: instant('blocked_at'),
  /** When the reader deleted the account. It is hidden from then on, and erased thirty days later. */
  erasureAt: instant('erasure_at'),
}, table => [
  uniqueIndex('users_email').on(table.email),
  uniqueIndex('users_username').on(table.username),
  index('users_erasure').on(table.erasureAt).where(sql`${table.erasureAt} is not null`),
])

/** All settings of a reader, in one row. */
export const readerSettings = pgTable('reader_settings', {
  userId: uuid('user_id').primaryKey().references(() => users.id, { onDelete: 'cascade' }),

  locale: text('locale').$type<Locale>(),
  appearance: text('appearance').$type<Appearance>(),
  theme: text('theme').$type<Skin>().notNull().default('basis'),
  pageTurn: boolean('page_turn').notNull().default(true),
  motion: boolean('motion').notNull().default(true),
  favouriteGenres: text('favourite_genres').array().$type<Genre[]>().notNull().default(sql`'{}'`),
  onboarded: boolean('onboarded').notNull().default(false),
  homeBlocks: jsonb('home_blocks').$type<HomeBlock[]>().notNull().default([]),
  stampStyle: text('stamp_style').$type<StampStyle>().notNull().default('season'),

  dailyGoalMinutes: integer('daily_goal_minutes').notNull().default(20),
  streakKind: text('streak_kind').$type<StreakKind>().notNull().default('daily'),
  threshold: text('threshold').$type<Threshold>().notNull().default('goal'),
  freezes: boolean('freezes').notNull().default(true),

  reminderEnabled: boolean('reminder_enabled').notNull().default(false),
  reminderTime: text('reminder_time').notNull().default('20:30'),
  streakRisk: boolean('streak_risk').notNull().default(true),
  buddyClub: boolean('buddy_club').notNull().default(true),
  friendRequests: boolean('friend_requests').notNull().default(true),
  achievements: boolean('achievements').notNull().default(true),
  authorReleases: boolean('author_releases').notNull().default(true),
  quietFrom: text('quiet_from').notNull().default('22:00'),
  quietTo: text('quiet_to').notNull().default('08:00'),

  shelvesVisibility: text('shelves_visibility').$type<Visibility>().notNull().default('friends'),
  reviewsVisibility: text('reviews_visibility').$type<Visibility>().notNull().default('everyone'),
  progressVisibility: text('progress_visibility').$type<Visibility>().notNull().default('friends'),
  discoverableByContacts: boolean('discoverable_by_contacts').notNull().default(false),

  warningDisplay: text('warning_display').$type<WarningDisplay>().notNull().default('tap'),
  avoidTopics: text('avoid_topics').array().$type<WarningTopic[]>().notNull().default(sql`'{}'`),
  warnOnAdd: boolean('warn_on_add').notNull().default(true),
  markInSearch: boolean('mark_in_search').notNull().default(true),

  shelfSort: text('shelf_sort').$type<ShelfSort>().notNull().default('date'),
  caseOrder: text('case_order').$type<CaseOrder>().notNull().default('newest'),
  shelfDisplay: text('shelf_display').$type<ShelfDisplay>().notNull().default('spines'),
  showStats: boolean('show_stats').notNull().default(true),
  showDecor: boolean('show_decor').notNull().default(true),
  skin: text('skin').$type<Skin>().notNull().default('basis'),

  /** Visibility of the built-in shelves. If it is null, `shelvesVisibility` applies. */
  readLevel: text('read_level').$type<Visibility>(),
  readingLevel: text('reading_level').$type<Visibility>(),
  tbrLevel: text('tbr_level').$type<Visibility>(),
  dnfLevel: text('dnf_level').$type<Visibility>(),
})

/**
 * The conditions for a stamp, from `day` until the reader's next row. So changed goals don't affect earlier days. Each
 * reader has a first row that covers all days before.
 */
export const dayRules = pgTable('day_rules', {
  userId: uuid('user_id').notNull().references(() => users.id, { onDelete: 'cascade' }),
  day: day('day').notNull(),
  threshold: text('threshold').$type<Threshold>().notNull(),
  dailyGoalMinutes: integer('daily_goal_minutes').notNull(),
  freezes: boolean('freezes').notNull(),
}, table => [primaryKey({ columns: [table.userId, table.day] })])

export const sessions = pgTable('sessions', {
  id: id(),
  userId: uuid('user_id').notNull().references(() => users.id, { onDelete: 'cascade' }),
  /** The SHA-256 hash of the token in hex. The token itself is never stored. */
  tokenHash: text('token_hash').notNull(),
  label: text('label').notNull(),
  createdAt: defaultNow('created_at'),
  lastSeenAt: defaultNow('last_seen_at'),
}, table => [uniqueIndex('sessions_token').on(table.tokenHash), index('sessions_user').on(table.userId)])

export const passwordResets = pgTable('password_resets', {
  tokenHash: text('token_hash').primaryKey(),
  userId: uuid('user_id').notNull().references(() => users.id, { onDelete: 'cascade' }),
  createdAt: defaultNow('created_at'),
}, table => [index('password_resets_user').on(table.userId)])

export const feedback = pgTable('feedback', {
  id: id(),
  /** Null after the account is erased, since feedback is kept. */
  userId: uuid('user_id').references(() => users.id, { onDelete: 'set null' }),
  email: text('email'),
  kind: text('kind').$type<FeedbackKind>().notNull(),
  text: text('text').notNull(),
  device: jsonb('device').$type<{ appVersion: string, os: string, device: string }>(),
  screenshots: jsonb('screenshots').$type<string[]>().notNull().default([]),
  createdAt: defaultNow('created_at'),
})

/** Notifications to send by email. `key` prevents duplicates for the same event. */
export const notices = pgTable('notices', {
  id: id(),
  userId: uuid('user_id').notNull().references(() => users.id, { onDelete: 'cascade' }),
  kind: text('kind').notNull(),
  key: text('key').notNull(),
  data: jsonb('data').$type<Record<string, string | number>>().notNull().default({}),
  createdAt: defaultNow('created_at'),
  sentAt: instant('sent_at'),
}, table => [
  uniqueIndex('notices_key').on(table.userId, table.kind, table.key),
  index('notices_open').on(table.createdAt).where(sql`${table.sentAt} is null`),
])

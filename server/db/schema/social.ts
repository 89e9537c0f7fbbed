/*
 * Defines the tables for what readers do together, from friendships and clubs to shared reads,
 * their messages and polls, along with ratings and lists that feed suggestions. Rows that belong
 * to a reader are deleted with the account, while `invitedBy` is only set to null, so an
 * invitation outlives its sender. Three partial unique indexes allow one open recommendation,
 * current club read or open poll at a time. Setting the timestamp that ends one makes room for the
 * next, so this must happen before the next insert. The allowed values in `$type` are checked by
 * TypeScript only, not by the database.
 */
import { sql } from 'drizzle-orm'
import {
  bigserial, boolean, index, integer, pgTable, primaryKey, real, text, uniqueIndex, uuid,
} from 'drizzle-orm/pg-core'
import type { DismissKind, Genre } from '@contract/keys'
import type { MemberRole, ReadKind } from '@contract/records'
import { users } from './account'
import { works } from './books'
import { day, id, instant, defaultNow } from './columns'

/** Each friendship has two rows, one per direction, so that queries only check one column. */
export const friendships = pgTable('friendships', {
  userId: uuid('user_id').notNull().references(() => users.id, { onDelete: 'cascade' }),
  friendId: uuid('friend_id').notNull().references(() => users.id, { onDelete: 'cascade' }),
  since: defaultNow('since'),
}, table => [primaryKey({ columns: [table.userId, table.friendId] })])

/**
 * The key has a direction: the same reader can't ask twice, but requests from A to B and from B to
 * A can exist side by side. There is no status column, so a row can't tell an answered request
 * from an open one. The key starts with the sender, so finding the requests that a reader has
 * received needs the index on `toId`.
 */
export const friendRequests = pgTable('friend_requests', {
  fromId: uuid('from_id').notNull().references(() => users.id, { onDelete: 'cascade' }),
  toId: uuid('to_id').notNull().references(() => users.id, { onDelete: 'cascade' }),
  createdAt: defaultNow('created_at'),
}, table => [primaryKey({ columns: [table.fromId, table.toId] }), index('friend_requests_to').on(table.toId)])

/**
 * Unlike a friendship, a block is one row in one direction. A query that must hide two readers
 * from each other has to check both directions, and the index on `blockedId` serves the reverse
 * one.
 */
export const blocks = pgTable('blocks', {
  userId: uuid('user_id').notNull().references(() => users.id, { onDelete: 'cascade' }),
  blockedId: uuid('blocked_id').notNull().references(() => users.id, { onDelete: 'cascade' }),
  createdAt: defaultNow('created_at'),
}, table => [primaryKey({ columns: [table.userId, table.blockedId] }), index('blocks_blocked').on(table.blockedId)])

/** Readers found in a reader's contacts. Hashes of contacts without an account are never stored. */
export const contactMatches = pgTable('contact_matches', {
  userId: uuid('user_id').notNull().references(() => users.id, { onDelete: 'cascade' }),
  contactId: uuid('contact_id').notNull().references(() => users.id, { onDelete: 'cascade' }),
}, table => [primaryKey({ columns: [table.userId, table.contactId] })])

/**
 * The unique index covers only rows that aren't dismissed. If A recommends a work to B twice, the
 * second insert fails, but once B has dismissed the first, it succeeds and both rows remain. An
 * upsert must repeat the condition on `dismissedAt`, or PostgreSQL won't match it to this index.
 * The reference to the work has no cascade, so even a dismissed recommendation keeps its work from
 * being deleted.
 */
export const recommendations = pgTable('recommendations', {
  id: id(),
  fromId: uuid('from_id').notNull().references(() => users.id, { onDelete: 'cascade' }),
  toId: uuid('to_id').notNull().references(() => users.id, { onDelete: 'cascade' }),
  workId: uuid('work_id').notNull().references(() => works.id),
  message: text('message').notNull(),
  suggestBuddy: boolean('suggest_buddy').notNull(),
  createdAt: defaultNow('created_at'),
  /** Dismissed recommendations are kept, since a bingo square counts recommended books. */
  dismissedAt: instant('dismissed_at'),
}, table => [
  uniqueIndex('recommendations_open').on(table.fromId, table.toId, table.workId).where(sql`${table.dismissedAt} is null`),
  index('recommendations_to').on(table.toId),
])

/**
 * Closing a club by `closedAt` keeps its members, reads and polls. Deleting the row removes them
 * all by cascade, including the messages of its reads.
 */
export const clubs = pgTable('clubs', {
  id: id(),
  name: text('name').notNull(),
  visibility: text('visibility').$type<'private' | 'public'>().notNull(),
  createdAt: defaultNow('created_at'),
  closedAt: instant('closed_at'),
})

/**
 * An invitation and the membership that follows share one row, so accepting must update `status`
 * rather than insert. Queries for actual members have to filter on `status`, since invited readers
 * are in the table too.
 */
export const clubMembers = pgTable('club_members', {
  clubId: uuid('club_id').notNull().references(() => clubs.id, { onDelete: 'cascade' }),
  userId: uuid('user_id').notNull().references(() => users.id, { onDelete: 'cascade' }),
  status: text('status').$type<'invited' | 'joined'>().notNull(),
  role: text('role').$type<MemberRole>().notNull().default('member'),
  invitedBy: uuid('invited_by').references(() => users.id, { onDelete: 'set null' }),
  invitedAt: defaultNow('invited_at'),
  joinedAt: instant('joined_at'),
}, table => [primaryKey({ columns: [table.clubId, table.userId] }), index('club_members_user').on(table.userId)])

/** Shared reads: buddy reads and the books of clubs. */
export const groupReads = pgTable('group_reads', {
  id: id(),
  kind: text('kind').$type<ReadKind>().notNull(),
  clubId: uuid('club_id').references(() => clubs.id, { onDelete: 'cascade' }),
  workId: uuid('work_id').notNull().references(() => works.id),
  chapterCount: integer('chapter_count').notNull(),
  chaptersPerWeek: integer('chapters_per_week').notNull(),
  paceEnabled: boolean('pace_enabled').notNull(),
  lockChapters: boolean('lock_chapters').notNull(),
  startsOn: day('starts_on').notNull(),
  createdAt: defaultNow('created_at'),
  endedAt: instant('ended_at'),
  /** When a participant's account was erased. Until then, the others have read together with somebody. */
  fellowUntil: instant('fellow_until'),
}, table => [
  uniqueIndex('group_reads_current').on(table.clubId).where(sql`${table.clubId} is not null and ${table.endedAt} is null`),
])

/**
 * The key allows one row per reader and read, so a reader who left and comes back needs an update
 * of the old row, not an insert. Deleting an account deletes its row, after which this table no
 * longer shows that the reader took part.
 */
export const readMembers = pgTable('read_members', {
  readId: uuid('read_id').notNull().references(() => groupReads.id, { onDelete: 'cascade' }),
  userId: uuid('user_id').notNull().references(() => users.id, { onDelete: 'cascade' }),
  /** Readers who leave keep their row as `left`. Declined invitations are deleted. */
  status: text('status').$type<'invited' | 'joined' | 'left'>().notNull(),
  role: text('role').$type<MemberRole>().notNull().default('member'),
  invitedBy: uuid('invited_by').references(() => users.id, { onDelete: 'set null' }),
  invitedAt: defaultNow('invited_at'),
  joinedAt: instant('joined_at'),
  leftAt: instant('left_at'),
  /** The finish date of readers who have left, removed the book or started a reread. Otherwise, see `user_books`. */
  finishedOn: day('finished_on'),
  /** Whether the reader undid that finish. If they finish the book again, the new date replaces it. */
  finishTakenBack: boolean('finish_taken_back').notNull().default(false),
}, table => [primaryKey({ columns: [table.readId, table.userId] }), index('read_members_user').on(table.userId)])

/**
 * All conversations draw `number` from one sequence, so it gives an order but no count. If a topic
 * has messages 7 and 9 while 8 went to another topic, a reader whose `seenNumber` is 7 has one
 * unread message, not two. The index on read, topic and number returns a conversation in order and
 * finds everything after a mark without sorting.
 */
export const messages = pgTable('messages', {
  id: id(),
  /** The order in which messages were stored. Timestamps could be out of order after a clock correction. */
  number: bigserial('number', { mode: 'number' }).notNull(),
  readId: uuid('read_id').notNull().references(() => groupReads.id, { onDelete: 'cascade' }),
  topic: integer('topic').notNull(),
  authorId: uuid('author_id').notNull().references(() => users.id, { onDelete: 'cascade' }),
  body: text('body').notNull(),
  createdAt: defaultNow('created_at'),
}, table => [index('messages_topic').on(table.readId, table.topic, table.number), index('messages_author').on(table.authorId)])

/** The last message of each conversation that a reader has seen. */
export const messageMarks = pgTable('message_marks', {
  userId: uuid('user_id').notNull().references(() => users.id, { onDelete: 'cascade' }),
  readId: uuid('read_id').notNull().references(() => groupReads.id, { onDelete: 'cascade' }),
  topic: integer('topic').notNull(),
  seenNumber: integer('seen_number').notNull(),
}, table => [primaryKey({ columns: [table.userId, table.readId, table.topic] })])

/**
 * A club can have many closed polls but only one with a null `closedAt`. Inserting a second open
 * poll fails.
 */
export const polls = pgTable('polls', {
  id: id(),
  clubId: uuid('club_id').notNull().references(() => clubs.id, { onDelete: 'cascade' }),
  createdAt: defaultNow('created_at'),
  closedAt: instant('closed_at'),
}, table => [uniqueIndex('polls_open').on(table.clubId).where(sql`${table.closedAt} is null`)])

/**
 * Deleting an option also deletes its votes. A work can't be deleted while an option refers to it,
 * even if the poll is closed.
 */
export const pollOptions = pgTable('poll_options', {
  id: id(),
  pollId: uuid('poll_id').notNull().references(() => polls.id, { onDelete: 'cascade' }),
  workId: uuid('work_id').notNull().references(() => works.id),
  place: integer('place').notNull(),
}, table => [index('poll_options_poll').on(table.pollId)])

/**
 * The key gives each reader one vote per poll, so a changed vote must replace `optionId`. The poll
 * is stored here although the option already refers to it, because a key can only use columns of
 * its own table. Both ids must come from the same option, as the two foreign keys are checked
 * separately.
 */
export const pollVotes = pgTable('poll_votes', {
  pollId: uuid('poll_id').notNull().references(() => polls.id, { onDelete: 'cascade' }),
  userId: uuid('user_id').notNull().references(() => users.id, { onDelete: 'cascade' }),
  optionId: uuid('option_id').notNull().references(() => pollOptions.id, { onDelete: 'cascade' }),
}, table => [primaryKey({ columns: [table.pollId, table.userId] })])

/**
 * A rating tied to a work rather than to a reading, so it needs no row in `user_books`. Rating the
 * same work again must replace the row, since the key allows only one.
 */
export const quickRatings = pgTable('quick_ratings', {
  userId: uuid('user_id').notNull().references(() => users.id, { onDelete: 'cascade' }),
  workId: uuid('work_id').notNull().references(() => works.id, { onDelete: 'cascade' }),
  rating: real('rating').notNull(),
  createdAt: defaultNow('created_at'),
}, table => [primaryKey({ columns: [table.userId, table.workId] }), index('quick_ratings_work').on(table.workId)])

/**
 * `kind` isn't part of the key. A reader has at most one dismissal per work, and one of another
 * kind must replace it.
 */
export const dismissals = pgTable('dismissals', {
  userId: uuid('user_id').notNull().references(() => users.id, { onDelete: 'cascade' }),
  workId: uuid('work_id').notNull().references(() => works.id, { onDelete: 'cascade' }),
  kind: text('kind').$type<DismissKind>().notNull(),
  createdAt: defaultNow('created_at'),
}, table => [primaryKey({ columns: [table.userId, table.workId] })])

/** The bestseller lists of recent days. For the general list, `genre` is null. */
export const bestsellers = pgTable('bestsellers', {
  day: day('day').notNull(),
  genre: text('genre').$type<Genre>(),
  rank: integer('rank').notNull(),
  workId: uuid('work_id').notNull().references(() => works.id, { onDelete: 'cascade' }),
}, table => [uniqueIndex('bestsellers_place').on(table.day, sql`coalesce(${table.genre}, '')`, table.rank)])

/*
 * Checks requests that involve other people: contacts and friends, recommendations, buddy reads,
 * clubs, messages and polls. Repeated ids are treated differently from list to list: `uniqueIds`
 * drops them, a poll rejects them, and a club invitation lets them through. Messages belong to a
 * numbered topic, whose range is the same in queries and bodies.
 */
import { z } from 'zod'
import type { ErrorCode } from '../errors'
import { code, day, id, line, ownId, trimmed, wholeNumber } from './shared'

/** A list of ids without its duplicates. `error` is returned if there are too few or too many. */
function uniqueIds(min: number, max: number, error: ErrorCode) {
  // Duplicates are dropped before counting, so the limits apply to distinct ids: 21 ids of which
  // two are equal leave 20 and pass a maximum of 20.
  return z.array(id, code(error)).transform(ids => [...new Set(ids)])
    .refine(ids => ids.length >= min && ids.length <= max, code(error))
}

const maxInvitations = 50
const maxContacts = 2000

export const peopleQuery = z.object({ q: trimmed(1, 100) })

export const contacts = z.object({
  hashes: z.array(z.string().regex(/^[0-9a-f]{64}$/)).max(maxContacts, code('too_many')),
})

export const friend = z.object({ userId: id })

export const recommendation = z.object({
  bookId: id,
  to: uniqueIds(1, 20, 'invalid_recipients'),
  message: trimmed(0, 500, code('too_long')),
  suggestBuddy: z.boolean(),
})
export type RecommendationInput = z.infer<typeof recommendation>

const chapterCount = z.int(code('invalid_chapters')).min(1, code('invalid_chapters')).max(1000, code('invalid_chapters'))
const chaptersPerWeek = z.int(code('invalid_pace')).min(1, code('invalid_pace')).max(1000, code('invalid_pace'))

/**
 * `chaptersPerWeek` is required and checked even if `paceEnabled` is false.
 */
export const buddyRead = z.object({
  bookId: id,
  friendIds: uniqueIds(1, 10, 'invalid_friends'),
  startsOn: day,
  chapterCount,
  paceEnabled: z.boolean(),
  lockChapters: z.boolean(),
  chaptersPerWeek,
  today: day,
})
export type BuddyReadInput = z.infer<typeof buddyRead>

export const pace = z.object({ paceEnabled: z.boolean(), lockChapters: z.boolean(), chaptersPerWeek })
export type PaceInput = z.infer<typeof pace>

/**
 * The maximum equals that of `chapterCount`, so even the last chapter of the longest book can have
 * a topic. 0 must stay valid for the general conversation.
 */
const topic = z.int(code('invalid_topic')).min(0, code('invalid_topic')).max(1000, code('invalid_topic'))

/**
 * The topic is text here: `"12"` becomes 12, while `"1001"` is converted and then fails with
 * `invalid_topic`.
 */
export const messagesQuery = z.object({
  topic: wholeNumber.pipe(topic),
  before: id.optional(),
  after: id.optional(),
})
export type MessagesQuery = z.infer<typeof messagesQuery>

export const message = z.object({
  id: ownId,
  topic,
  body: trimmed(1, 2000, code('invalid_message')),
})
export type MessageInput = z.infer<typeof message>

export const seenMark = z.object({ topic, messageId: id })

export const togetherQuery = z.object({ year: wholeNumber.pipe(z.int().min(1).max(9999)) })

/**
 * `memberIds` may be empty, so a club can be created without inviting anyone.
 */
export const club = z.object({
  id: ownId,
  name: line(60, code('invalid_name')),
  bookId: id,
  chapterCount,
  chaptersPerWeek,
  visibility: z.enum(['private', 'public']),
  memberIds: uniqueIds(0, maxInvitations, 'too_many'),
  startsOn: day,
  today: day,
})
export type ClubInput = z.infer<typeof club>

/**
 * The two limits have different codes: an empty list gives `invalid_members`, 51 ids give
 * `too_many`. Repeated ids count towards the limit.
 */
export const clubInvitation = z.object({
  userIds: z.array(id, code('invalid_members')).min(1, code('invalid_members')).max(maxInvitations, code('too_many')),
})

/**
 * Needs two to four different books. `[A, A]` is rejected and not reduced to one option, since a
 * poll with one book leaves no choice.
 */
export const poll = z.object({
  id: ownId,
  bookIds: z.array(id, code('invalid_options'))
    .refine(ids => ids.length >= 2 && ids.length <= 4 && new Set(ids).size === ids.length, code('invalid_options')),
})
export type PollInput = z.infer<typeof poll>

export const vote = z.object({ optionId: id })

export const nextBook = z.object({ bookId: id, chaptersPerWeek, startsOn: day, today: day })
export type NextBookInput = z.infer<typeof nextBook>

/*
 * Runs the polls in which club members choose between books. Starting a poll locks the club and
 * closes the open poll before inserting the new one, so at most one is open. Voting locks the
 * poll's row instead, so members of the same club don't hold up other club changes. Totals and
 * percentages aren't stored but counted from `poll_votes` at each load.
 */
import { eq, inArray, sql, type SQL } from 'drizzle-orm'
import type { Id, Poll } from '@contract/records'
import type { PollInput } from '@contract/requests/social'
import { firstRow, queryJsonList, sqlArray, type Db, type JsonText } from '../../db'
import { pollOptions, polls, pollVotes, works } from '../../db/schema'
import { ApiError, requireFound } from '../../http/errors'
import { bookRecordById } from '../../records/bookRecords'
import { jsonObject } from '../../records/jsonObject'
import { notifyClub } from '../updates'
import { closeOpenPoll, lockClub, requireClubMember, requireOwner } from './clubs'

/** Votes of readers whose accounts await erasure don't count. */
const countVotes = (condition: SQL) => sql`(
  select count(*) from poll_votes join users on users.id = user_id where erasure_at is null and ${condition})`

/** Loads the polls of a club, newest first. At most one is open. */
export function loadPolls(db: Db, reader: Id, clubId: Id): Promise<JsonText<Poll[]>> {
  // The conditions refer to the poll and option rows of the enclosing query, so each count is
  // worked out for its own row.
  const pollVoteCount = countVotes(sql`poll_id = polls.id`)
  const optionVoteCount = countVotes(sql`option_id = poll_options.id`)
  // With 2 of 3 votes an option gets 67 percent. With no votes `nullif` turns the divisor into
  // null and `coalesce` makes the result 0. Each option is rounded by itself, so three equal
  // options show 33 each and add up to 99.
  const option = jsonObject<Poll['options'][number]>({
    id: pollOptions.id,
    book: bookRecordById(pollOptions.workId, reader),
    percent: sql`coalesce(round(100.0 * ${optionVoteCount} / nullif(${pollVoteCount}, 0)), 0)::int`,
  })
  const poll = jsonObject<Poll>({
    id: polls.id,
    closed: sql`polls.closed_at is not null`,
    total: pollVoteCount,
    myVote: sql`(select option_id from poll_votes where poll_id = polls.id and user_id = ${reader})`,
    options: sql`(select json_agg(${option} order by poll_options.place) from poll_options where poll_id = polls.id)`,
  })
  return queryJsonList<Poll>(db, sql`
    select ${poll} as record from polls
    where polls.club_id = ${clubId} order by polls.created_at desc, polls.id`)
}

/** Closes the open poll and starts a new one. An open poll with the same books and no votes stays open instead. */
export function startPoll(db: Db, reader: Id, clubId: Id, input: PollInput): Promise<void> {
  const { id: idFromClient, bookIds: workIds } = input
  return db.transaction(async tx => {
    await lockClub(tx, clubId)
    await requireOwner(tx, reader, clubId)
    // Each work is counted once however often it is listed, so duplicates are rejected as well as
    // unknown ids: A, A and B give 2 works for 3 ids.
    const foundWorkCount = await tx.$count(works, inArray(works.id, workIds))
    if (foundWorkCount !== workIds.length) throw new ApiError('not_found')
    // Must come before the open poll is closed, or a repeated request would close the poll that it
    // had started.
    if (await isAlreadyStarted(tx, clubId, workIds, idFromClient)) return

    await closeOpenPoll(tx, clubId)
    const [poll] = await tx.insert(polls).values({ id: idFromClient, clubId })
      .onConflictDoNothing().returning({ id: polls.id })
    // A retry within this club has already returned above, so a conflict means that another club
    // uses the id. Throwing also reopens the poll closed just before.
    const isIdOfOtherClub = !poll
    if (isIdOfOtherClub) throw new ApiError('not_found')
    const pollId = poll.id
    // The position in the request becomes `place`, counted from 0, and `loadPolls` shows the
    // options in that order.
    await tx.insert(pollOptions).values(workIds.map((workId, place) => ({ pollId, workId, place })))
    await notifyClub(tx, clubId)
  })
}

async function isAlreadyStarted(tx: Db, clubId: Id, workIds: Id[], idFromClient: Id | undefined): Promise<boolean> {
  // Without an id from the client this compares with null, which is never true in SQL, so only the
  // second test can match. With an id it also matches a poll that has since closed.
  const isRetry = sql`id = ${idFromClient ?? null}`
  const isOpenWithoutVotes = sql`closed_at is null and id not in (select poll_id from poll_votes)`
  // Both lists are sorted by id before they are compared, so the same books in another order count
  // as the same poll.
  const hasSameBooks = sql`array(select work_id from poll_options where poll_id = polls.id order by work_id)
    = array(select unnest(${sqlArray(workIds, 'uuid')}) order by 1)`
  const existingPoll = await firstRow(tx, sql`
    select id from polls where club_id = ${clubId} and (${isRetry} or (${isOpenWithoutVotes} and ${hasSameBooks}))`)
  return existingPoll !== undefined
}

/** Each member has one vote, so a new vote replaces the previous one. */
export function vote(db: Db, reader: Id, pollId: Id, optionId: Id): Promise<void> {
  return db.transaction(async tx => {
    // Closing a poll updates this row, so it either waits for the vote or is seen by the check
    // below. No vote can slip in after the close.
    const [poll] = await tx.select().from(polls).where(eq(polls.id, pollId)).for('update')
    const { clubId, closedAt } = requireFound(poll)
    await requireClubMember(tx, reader, clubId)
    if (closedAt) throw new ApiError('poll_closed')
    const [option] = await tx.select({ pollId: pollOptions.pollId }).from(pollOptions)
      .where(eq(pollOptions.id, optionId))
    // An unknown option leaves `option` undefined and fails here too, just like an option of
    // another poll.
    if (option?.pollId !== pollId) throw new ApiError('invalid_options', 'optionId')
    await tx.insert(pollVotes).values({ pollId, userId: reader, optionId })
      .onConflictDoUpdate({ target: [pollVotes.pollId, pollVotes.userId], set: { optionId } })
    await notifyClub(tx, clubId)
  })
}

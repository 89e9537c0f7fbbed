/*
 * Gathers what a reader sees on the social page: invitations, recommendations, friends who are
 * reading, and shared reads. The lists are composed from SQL fragments into one statement, while
 * shared reads are loaded as objects and then sorted and divided in memory. `loadSocialOverview`
 * joins the two halves. The count, the full list and the list of recent invitations all select
 * from `openInvitations`, so they agree on which invitations are open.
 */
import { sql, type SQL } from 'drizzle-orm'
import { addDays } from '@contract/days'
import type { Day, Id, Invitation, ReadCard, SocialOverview } from '@contract/records'
import { firstRow, queryJson, type Db, type JsonText } from '../db'
import { users } from '../db/schema'
import { requireFound } from '../http/errors'
import { bookRecordById } from '../records/bookRecords'
import { jsonObject } from '../records/jsonObject'
import { personRecordById, personRecord } from '../records/personRecord'
import { isFriend, seesPerson } from '../visibility'
import { currentBook } from './people/friends'
import { openRecommendations } from './people/recommendations'
import { buildSharedReadCard } from './reads/sharedReadCard'
import { lastFinishDay, isReadingOrFinished, findMember, loadSharedReads, type SharedRead } from './reads/sharedReads'
import { findReadsWithUnread } from './reads/talk'

/** Invitations to a buddy read, or to the next book of a club that the reader has already joined. */
function invitationsToReads(reader: Id): SQL {
  // Someone invited to a club usually has an invitation to its current book as well. Limiting this
  // half to joined clubs leaves those to `invitationsToClubs`, so the pair isn't listed twice.
  const joinedClubIds = sql`select club_id from club_members where user_id = ${reader} and status = 'joined'`
  // `invited_to_club_id` is null here because accepting leads to the book alone. The cast gives
  // the column the type that the other half of the union has.
  return sql`
    select kind, group_reads.id as read_id, group_reads.club_id as club_id, null::uuid as invited_to_club_id,
      work_id, starts_on, invited_by, invited_at
    from read_members join group_reads on group_reads.id = read_id and ended_at is null
    where user_id = ${reader} and status = 'invited'
      and (group_reads.club_id is null or group_reads.club_id in (${joinedClubIds}))`
}

/** Invitations to a club and its current book, with the same columns as `invitationsToReads`. */
function invitationsToClubs(reader: Id): SQL {
  // A union matches columns by position and takes their names from the first half, so the order
  // must stay the same in both. The left join keeps clubs without a current book, whose read, work
  // and start day are then null.
  return sql`
    select 'club', group_reads.id, clubs.id, clubs.id, work_id, starts_on, invited_by, invited_at
    from club_members join clubs on clubs.id = club_members.club_id and closed_at is null
      left join group_reads on group_reads.club_id = clubs.id and ended_at is null
    where user_id = ${reader} and status = 'invited'`
}

/** Selects all open invitations. If the inviter is gone or hidden by a block, another member is shown instead. */
function openInvitations(reader: Id): SQL {
  // The lateral part picks one inviter for each invitation: the real one if visible, then a joined
  // member of the read, then one of the club. If the inviter is hidden and members 5 and 9 have
  // joined the read, 5 is shown. When nobody qualifies it yields no row, and the cross join drops
  // the invitation.
  return sql`(
    select invitation.*, shown_inviter.inviter_id
    from (${invitationsToReads(reader)} union all ${invitationsToClubs(reader)}) invitation
      cross join lateral (
        select inviter_id from (
          select invitation.invited_by as inviter_id, 1 as priority
          union all select user_id, 2 from read_members where read_id = invitation.read_id and status = 'joined'
          union all select user_id, 3 from club_members where club_id = invitation.club_id and status = 'joined'
        ) possible_inviters
        where inviter_id is not null and inviter_id <> ${reader} and ${seesPerson(reader, sql`inviter_id`)}
        order by priority, inviter_id limit 1
      ) shown_inviter)`
}

/**
 * Invitations without a visible inviter are missing from this count as they are from the list.
 */
export async function countInvitations(db: Db, reader: Id): Promise<{ count: number }> {
  return requireFound(await firstRow<{ count: number }>(db, sql`
    select count(*)::int as count from ${openInvitations(reader)} invitations`))
}

/**
 * The default `since` lies before every timestamp and so lets all invitations through. The
 * comparison is strict, so one sent exactly at `since` is left out. `clubId` is set for club
 * invitations alone, whereas `clubName` is also filled in for a club's next book. `coalesce` turns
 * the null that `json_agg` gives for no rows into an empty list.
 */
const invitationList = (reader: Id, since = '-infinity') => sql<Invitation[]>`(
  select coalesce(json_agg(${jsonObject<Invitation>({
    kind: sql`kind`,
    groupReadId: sql`read_id`,
    clubId: sql`invited_to_club_id`,
    clubName: sql`(select name from clubs where id = invitations.club_id)`,
    book: bookRecordById(sql`invitations.work_id`, reader),
    startsOn: sql`starts_on`,
    from: personRecordById(sql`inviter_id`),
  })} order by invited_at desc, read_id, club_id), '[]')
  from ${openInvitations(reader)} invitations where invited_at > ${since}::timestamptz)`

export async function loadInvitationsSince(db: Db, reader: Id, since: string): Promise<JsonText<Invitation[]>> {
  return requireFound(await queryJson<Invitation[]>(db, sql`select ${invitationList(reader, since)}`))
}

type OverviewLists = Omit<SocialOverview, 'reads' | 'finished'>

export async function loadSocialOverview(db: Db, reader: Id, today: Day): Promise<SocialOverview> {
  const lists = await loadOverviewLists(db, reader)
  // The latest activity comes first, and the filters below keep that order.
  const readsByActivity = (await loadCurrentReads(db, reader))
    .map(sharedRead => ({ sharedRead, card: buildSharedReadCard(sharedRead, reader, today) }))
    .sort((a, b) => b.sharedRead.activeAt.localeCompare(a.sharedRead.activeAt))
  const runningReads = readsByActivity.filter(isRunning)
  const finishedReads = readsByActivity.filter(isFinishedTogether)
  // These are a subset of `finishedReads`, so such a read appears both under `reads` and under
  // `finished`.
  const stillDiscussedReads = await findStillDiscussed(db, reader, finishedReads, today)
  // `toSorted` returns a new array, so `finishedReads` keeps its order by activity.
  const latestFinishedFirst = finishedReads.toSorted((a, b) =>
    lastFinishDay(b.sharedRead).localeCompare(lastFinishDay(a.sharedRead)))
  return {
    ...lists,
    reads: [...runningReads, ...stillDiscussedReads].map(({ card }) => card),
    finished: latestFinishedFirst.map(({ card }) => card),
  }
}

async function loadOverviewLists(db: Db, reader: Id): Promise<OverviewLists> {
  // Postgres skips nulls in `greatest`, so a book that hasn't been opened yet counts from the day
  // it was added.
  const lastActiveAt = sql`(
    select max(greatest(last_read_at, created_at)) from user_books where user_id = users.id and status = 'reading')`
  // `friendsReading` and `friendsCount` both draw on the `friends` set, which is computed once.
  // The count includes friends without a current book, so it can exceed the length of the list.
  return requireFound(await firstRow<OverviewLists>(db, sql`
    with friends as materialized (
      select users.id as id, ${personRecord} as person, ${currentBook(reader, users.id)} as book,
        ${lastActiveAt} as active_at
      from users where ${isFriend(reader, users.id)} and ${seesPerson(reader, users.id)}
    )
    select ${invitationList(reader)} as invitations, ${openRecommendations(reader)} as recommendations,
      (select coalesce(json_agg(json_build_object('person', person, 'book', book) order by active_at desc, id), '[]')
        from friends where book is not null) as "friendsReading",
      (select count(*)::int from friends) as "friendsCount",
      (select count(*)::int from friend_requests
        where to_id = ${reader} and ${seesPerson(reader, sql`from_id`)}) as requests`))
}

async function loadCurrentReads(db: Db, reader: Id): Promise<SharedRead[]> {
  // A buddy read needs the reader's own joined row. For a club's book, membership of the club is
  // enough, even if the reader hasn't joined the book.
  const isJoinedBuddyRead = sql`(group_reads.club_id is null and group_reads.id in (
    select read_id from read_members where user_id = ${reader} and status = 'joined'))`
  const isOfJoinedClub = sql`group_reads.club_id in (
    select club_id from club_members where user_id = ${reader} and status = 'joined')`
  const sharedReads = await loadSharedReads(db, reader, sql`
    group_reads.ended_at is null and (${isJoinedBuddyRead} or ${isOfJoinedClub})`)
  const hasGivenUp = (sharedRead: SharedRead) => !isReadingOrFinished(requireFound(findMember(sharedRead, reader)))
  // The kind must be tested first: a club member who hasn't joined the book may have no entry
  // among its members, and `hasGivenUp` throws without one.
  return sharedReads.filter(sharedRead => sharedRead.kind === 'club' || !hasGivenUp(sharedRead))
}

interface ReadWithCard { sharedRead: SharedRead, card: ReadCard }

/**
 * No buddy read is both this and running, because `isRunning` accepts a finished one only while it
 * has no partners. A finished read with neither partners nor open invitations falls into neither
 * group.
 */
const isFinishedTogether = ({ card }: ReadWithCard) => card.kind === 'buddy' && card.finished && card.partners.length > 0

/** Club books run until the next one starts. A finished buddy read still runs while it awaits its first partner. */
function isRunning({ sharedRead, card }: ReadWithCard): boolean {
  const awaitsPartner = !card.partners.length && sharedRead.members.some(({ status }) => status === 'invited')
  return card.kind === 'club' || !card.finished || awaitsPartner
}

const recentDays = 14

/** Finds reads that were finished or discussed lately, or have unread messages. No other page links to them. */
async function findStillDiscussed(db: Db, reader: Id, finishedReads: ReadWithCard[], today: Day) {
  // Today is one of the 14 days, hence the 1: on the 20th the window starts on the 7th.
  const firstRecentDay = addDays(today, 1 - recentDays)
  const isRecent = ({ sharedRead }: ReadWithCard) =>
    lastFinishDay(sharedRead) >= firstRecentDay || sharedRead.talkedAt >= firstRecentDay
  // Recent reads are kept anyway, so unread messages are looked up for the older ones alone.
  const olderIds = finishedReads.filter(finishedRead => !isRecent(finishedRead)).map(({ sharedRead }) => sharedRead.id)
  const idsWithUnread = await findReadsWithUnread(db, reader, olderIds)
  return finishedReads.filter(finishedRead => isRecent(finishedRead) || idsWithUnread.has(finishedRead.sharedRead.id))
}

/*
 * Builds the page of a book club for one reader. It loads the club and its members, checks access,
 * and then adds the current read, if there is one, and the polls. Membership of the club and of
 * its current read are separate: the first decides who may open a private club, the second who
 * sees messages and has a chapter.
 */
import { sql } from 'drizzle-orm'
import type { Club, Day, Id, MemberRole, MemberStatus, Person } from '@contract/records'
import { firstRow, rows, type Db } from '../../db'
import { users } from '../../db/schema'
import { ApiError, requireFound } from '../../http/errors'
import { personRecord } from '../../records/personRecord'
import { seesPerson } from '../../visibility'
import { timeline } from '../reads/schedule'
import { buildSharedReadCard } from '../reads/sharedReadCard'
import { buildReadMember } from '../reads/sharedReadPage'
import { findMember, loadSharedReads, type SharedRead } from '../reads/sharedReads'
import { loadMessageSummaries, buildTopics } from '../reads/talk'
import { loadPolls } from './polls'

interface ClubMember { person: Person, status: MemberStatus, role: MemberRole, hidden: boolean }

/** Loads the owner first, then members in the order of joining, then invited readers. */
function loadClubMembers(db: Db, reader: Id, clubId: Id): Promise<ClubMember[]> {
  // Members whom the reader may not see are marked instead of left out, since they still count as
  // members. Accounts that await erasure are left out. Invited readers have no `joined_at`, so
  // they sort last.
  return rows(db, sql`
    select ${personRecord} as person, status, role, not ${seesPerson(reader, users.id)} as hidden
    from club_members join users on users.id = club_members.user_id
    where club_members.club_id = ${clubId} and users.erasure_at is null
    order by role = 'owner' desc, joined_at nulls last, invited_at, users.id`)
}

/** Every reader can open a public club, but only those who read its current book see messages. */
export async function loadClubPage(db: Db, reader: Id, clubId: Id, today: Day): Promise<Club> {
  const club = requireFound(await firstRow<Pick<Club, 'id' | 'name' | 'visibility'>>(db, sql`
    select id, name, visibility from clubs where id = ${clubId} and closed_at is null`))
  const members = await loadClubMembers(db, reader, clubId)
  // Any row counts here, whatever its status, so an invitation is enough to open a private club.
  const viewer = members.find(({ person }) => person.id === reader)
  // Answers as if the club didn't exist, so a stranger doesn't learn that it does.
  if (club.visibility === 'private' && !viewer) throw new ApiError('not_found')

  const isCurrentRead = sql`group_reads.club_id = ${clubId} and group_reads.ended_at is null`
  const [currentRead] = await loadSharedReads(db, reader, isCurrentRead)
  // `membersCount` includes hidden members but not invited ones, while `members` does the reverse.
  // With three joined members, one of them hidden, and one invited reader, the count is 3 and the
  // list also has 3.
  return {
    ...club,
    myStatus: viewer?.status ?? null,
    myRole: viewer?.role ?? null,
    membersCount: members.filter(({ status }) => status === 'joined').length,
    members: members.filter(({ hidden }) => !hidden).map(member => buildClubMember(member, currentRead, today)),
    ...currentRead ? await loadCurrentReadDetails(db, reader, currentRead, today) : noCurrentRead,
    polls: (await loadPolls(db, reader, clubId)).parse(),
  }
}

/**
 * For members who aren't part of the current read, and for all members when there is none.
 */
const noProgress = { chapter: null, fraction: null, reached: false }

function buildClubMember({ person, status, role }: ClubMember, currentRead: SharedRead | undefined, today: Day) {
  const readMember = currentRead && findMember(currentRead, person.id)
  const progress = readMember ? buildReadMember(readMember, currentRead, today) : noProgress
  // The progress is spread first, so that the club's status and role win over fields of the same
  // name.
  return { ...progress, person, status, role }
}

/**
 * Must have the same fields as the result of `loadCurrentReadDetails`, which it replaces.
 */
const noCurrentRead = { currentStatus: null, myChapter: null, current: null, general: null, weeks: [], schedule: [] }

/** Only readers who have joined the current read see its messages. */
async function loadCurrentReadDetails(db: Db, reader: Id, currentRead: SharedRead, today: Day) {
  const viewer = findMember(currentRead, reader)
  const hasJoined = viewer?.status === 'joined'
  const summaries = await loadMessageSummaries(db, reader, currentRead.id)
  const topics = buildTopics(currentRead, hasJoined ? viewer : undefined, summaries)
  // The first topic is the general one, and the others belong to the weeks. Readers who haven't
  // joined lose the last message and the unread number, but keep the message count.
  const [general = null, ...weeks] = hasJoined ? topics : topics.map(topic => ({ ...topic, unread: 0, last: null }))
  // A reader who left the read gets null, like one who was never in it.
  return {
    currentStatus: viewer && viewer.status !== 'left' ? viewer.status : null,
    myChapter: hasJoined ? viewer.chapter : null,
    current: buildSharedReadCard(currentRead, reader, today),
    general,
    weeks,
    schedule: timeline(currentRead, today, viewer?.chapter ?? 0),
  }
}

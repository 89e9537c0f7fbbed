import { sql, type SQL, type SQLWrapper } from 'drizzle-orm'
import type { Book, Day, Id, Instant, MemberRole, Person } from '@contract/records'
import { queryJsonList, type Db } from '../../db'
import { clubs, groupReads, readMembers, userBooks, users } from '../../db/schema'
import { requireFound } from '../../http/errors'
import { bookRecord, isShareable, viewerJoins } from '../../records/bookRecords'
import { instant, jsonObject } from '../../records/jsonObject'
import { personRecord } from '../../records/personRecord'
import { seesPerson, seesBook, visibleRating } from '../../visibility'
import { findCountedReading, progressOf, type SharedReadPlan, type Progress, type Reading } from './schedule'

interface MemberReading extends Reading {
  gaveUpSinceJoined: boolean
  /** The member's rating. Null if there is none, or if the viewer may not see it. */
  rating: number | null
  /** Whether anybody except the member may see the reading. */
  shareable: boolean
  lastReadAt: Instant | null
}

interface StoredMember {
  person: Person
  status: 'invited' | 'joined' | 'left'
  role: MemberRole
  /** The date of joining in the member's time zone. Null if the member hasn't joined yet. */
  joinedOn: Day | null
  /** The finish date of a member who has since left, deleted the reading or started a reread. */
  preservedFinish: Day | null
  /** Whether a block hides the member from lists. Hidden members still count in averages. */
  hidden: boolean
  readings: MemberReading[]
}

export interface Member extends Omit<StoredMember, 'readings'>, Progress {
  reading: MemberReading | null
  /** The last chapter that the member knows. Those who have ever finished the book know all chapters. */
  knownChapter: number
}

interface StoredRead extends SharedReadPlan {
  id: Id
  clubId: Id | null
  clubName: string | null
  book: Book
  /** The length of the viewer's copy, or else of the work. */
  pages: number | null
  /** The time of the last message, or of the read's creation. */
  talkedAt: Instant
  ended: boolean
  /** Members in the order of joining, then invited readers in the order of invitation. */
  members: StoredMember[]
}

/** A shared read as the viewer sees it, with the progress of all members. */
export interface SharedRead extends Omit<StoredRead, 'members'> { members: Member[], activeAt: Instant }

/**
 * Whether a reading was finished at or after a moment, for a query with `user_books` and its reader in `users`. If it
 * was finished on the same day, the time at which it was marked as read decides.
 */
export const isFinishedSince = (moment: SQLWrapper) => sql`(user_books.status = 'read' and coalesce(
  (user_books.finished_on, coalesce(user_books.marked_read_at, user_books.created_at))
    >= ((${moment} at time zone users.time_zone)::date, ${moment}), false))`

const invitedOrJoinedAt = sql`least(read_members.invited_at, read_members.joined_at)`

/**
 * The percentage that determines a member's chapter. Without a page count, a page can't determine it, so the last saved
 * percentage still applies.
 */
const lastKnownPercent = sql`case
  when user_books.total_pages is null and user_books.progress_page > 0 and user_books.percent = 0 then coalesce((
    select saved_percent from reading_log
    where user_book_id = user_books.id and placed_at is not null and saved_percent is not null
    order by placed_at desc limit 1), 0)
  else user_books.percent end`

const readingRecords = (viewer: Id) => sql`(
  select coalesce(json_agg(${jsonObject<MemberReading>({
    id: userBooks.id,
    page: userBooks.progressPage,
    percent: lastKnownPercent,
    pages: userBooks.totalPages,
    finished: sql`user_books.status = 'read'`,
    finishedSinceInvited: isFinishedSince(invitedOrJoinedAt),
    finishedSinceJoined: isFinishedSince(readMembers.joinedAt),
    startedOn: userBooks.startedOn,
    finishedOn: userBooks.finishedOn,
    newest: userBooks.newest,
    gaveUpSinceJoined: sql`user_books.status = 'dnf'
      and coalesce(user_books.gave_up_at, user_books.created_at) > read_members.joined_at`,
    rating: sql`case when ${seesBook(viewer)} then ${visibleRating(viewer)} end`,
    shareable: isShareable,
    lastReadAt: instant(userBooks.lastReadAt),
  })}), '[]')
  from user_books where user_books.user_id = users.id and user_books.work_id = works.id)`

const memberRecords = (viewer: Id) => sql`(
  select coalesce(json_agg(${jsonObject<StoredMember>({
    person: personRecord,
    status: readMembers.status,
    role: sql`coalesce(club_members.role, read_members.role)`,
    joinedOn: sql`(read_members.joined_at at time zone users.time_zone)::date`,
    preservedFinish: readMembers.finishedOn,
    hidden: sql`not ${seesPerson(viewer, users.id)}`,
    readings: readingRecords(viewer),
  })} order by read_members.joined_at nulls last, read_members.invited_at, users.id), '[]')
  from read_members join users on users.id = read_members.user_id
    left join club_members on club_members.club_id = group_reads.club_id and club_members.user_id = users.id
  where read_members.read_id = group_reads.id and users.erasure_at is null)`

/** Loads the reads that match a condition on `group_reads`. It doesn't check whether the viewer may see them. */
export async function loadSharedReads(db: Db, viewer: Id, condition: SQL): Promise<SharedRead[]> {
  const storedReads = await queryJsonList<StoredRead>(db, sql`
    select ${jsonObject<StoredRead>({
      id: groupReads.id,
      kind: groupReads.kind,
      clubId: groupReads.clubId,
      clubName: clubs.name,
      book: bookRecord,
      pages: sql`coalesce(mine.page_count, works.pages)`,
      startsOn: groupReads.startsOn,
      chapterCount: groupReads.chapterCount,
      chaptersPerWeek: groupReads.chaptersPerWeek,
      paceEnabled: groupReads.paceEnabled,
      lockChapters: groupReads.lockChapters,
      talkedAt: instant(sql`greatest(group_reads.created_at, (
        select max(created_at) from messages where read_id = group_reads.id))`),
      ended: sql`group_reads.ended_at is not null`,
      members: memberRecords(viewer),
    })} as record
    from group_reads join works on works.id = group_reads.work_id ${viewerJoins(viewer)}
      left join clubs on clubs.id = group_reads.club_id
    where ${condition}
    order by group_reads.created_at desc, group_reads.id`)
  return storedReads.parse().map(withProgress)
}

export async function requireSharedRead(db: Db, viewer: Id, readId: Id): Promise<SharedRead> {
  const [sharedRead] = await loadSharedReads(db, viewer, sql`group_reads.id = ${readId}`)
  return requireFound(sharedRead)
}

function withProgress(sharedRead: StoredRead): SharedRead {
  const members = sharedRead.members.map(member => memberWithProgress(member, sharedRead.chapterCount))
  const readingTimes = members.flatMap(({ status, reading }) => status === 'joined' ? reading?.lastReadAt ?? [] : [])
  const latestReadingTime = readingTimes.sort().at(-1) ?? ''
  const { talkedAt } = sharedRead
  return { ...sharedRead, members, activeAt: latestReadingTime > talkedAt ? latestReadingTime : talkedAt }
}

function memberWithProgress(storedMember: StoredMember, chapterCount: number): Member {
  const { readings, ...member } = storedMember
  const reading = findReadingOfMember(storedMember)
  const followsCurrentReading = member.status === 'joined' && member.preservedFinish === null
  const progress = followsCurrentReading
    ? progressOf(reading, chapterCount)
    : preservedProgress(member.preservedFinish, chapterCount)
  const hasEverFinished = readings.some(({ finished }) => finished)
  return { ...member, reading, ...progress, knownChapter: hasEverFinished ? chapterCount : progress.chapter }
}

function findReadingOfMember({ joinedOn, preservedFinish, readings }: StoredMember): MemberReading | null {
  if (joinedOn === null) return null
  const preservedReading = readings.find(({ finished, finishedOn }) =>
    preservedFinish !== null && finished && finishedOn === preservedFinish)
  return preservedReading ?? findCountedReading(readings)
}

/** Returns the progress of a member whose readings no longer count: all chapters if they had finished, or none. */
const preservedProgress = (finishedOn: Day | null, chapterCount: number): Progress => finishedOn
  ? { chapter: chapterCount, fraction: 1, finished: true, finishedOn }
  : progressOf(null, chapterCount)

/** Whether a member reads the book or has finished it. Those who finished still count after leaving the read. */
export const isReadingOrFinished = ({ status, finished, reading }: Member) =>
  finished || (status === 'joined' && !reading?.gaveUpSinceJoined)

/** Returns members who are reading or have finished the book, including those hidden by a block. */
export const participantsOf = (sharedRead: SharedRead) => sharedRead.members.filter(isReadingOrFinished)

export const findMember = ({ members }: SharedRead, reader: Id) => members.find(({ person }) => person.id === reader)

export function isFinishedByAll(sharedRead: SharedRead): boolean {
  const readers = participantsOf(sharedRead)
  return readers.length > 0 && readers.every(({ finished }) => finished)
}

/** Returns the day on which the last participant finished, or an empty string if nobody has. */
export function lastFinishDay(sharedRead: SharedRead): Day {
  return participantsOf(sharedRead).map(reader => reader.finishedOn ?? '').sort().at(-1) ?? ''
}

import { sql } from 'drizzle-orm'
import type { Club, Day, Id, MemberRole, MemberStatus, Person, TalkTopic } from '@contract/records'
import { firstRow, rows, type Db } from '../../db'
import { users } from '../../db/schema'
import { ApiError, requireFound } from '../../http/errors'
import { personRecord } from '../../records/personRecord'
import { seesPerson } from '../../visibility'
import { timeline } from '../reads/schedule'
import { sharedReadCard } from '../reads/sharedReadCard'
import { sharedReadMember } from '../reads/sharedReadPage'
import { findMember, loadSharedReads } from '../reads/sharedReads'
import { talkByTopic, talkTopics } from '../reads/talk'
import { clubPolls } from './polls'

interface ClubMember {
  person: Person
  status: MemberStatus
  role: MemberRole
  hidden: boolean
}

/** Founder first, then by joining, then the invited. */
function clubPeople(db: Db, reader: Id, clubId: Id): Promise<ClubMember[]> {
  return rows(db, sql`
    select ${personRecord} as person, status, role, not ${seesPerson(reader, users.id)} as hidden
    from club_members join users on users.id = club_members.user_id
    where club_members.club_id = ${clubId} and users.erasure_at is null
    order by role = 'owner' desc, joined_at nulls last, invited_at, users.id`)
}

/** A public club is open to every reader, but for what its members say. */
export async function clubPage(db: Db, reader: Id, clubId: Id, today: Day): Promise<Club> {
  const club = requireFound(await firstRow<Pick<Club, 'id' | 'name' | 'visibility'>>(db, sql`
    select id, name, visibility from clubs where id = ${clubId} and closed_at is null`))
  const people = await clubPeople(db, reader, clubId)
  const own = people.find(({ person }) => person.id === reader)
  if (club.visibility === 'private' && !own) throw new ApiError('not_found')

  const [read] = await loadSharedReads(db, reader, sql`group_reads.club_id = ${clubId} and group_reads.ended_at is null`)
  const along = read && findMember(read, reader)
  const isReading = along?.status === 'joined'
  const topics = read ? talkTopics(read, isReading ? along : undefined, await talkByTopic(db, reader, read.id)) : []
  const [general, ...weeks] = isReading ? topics : topics.map(withoutWords)

  return {
    ...club,
    myStatus: own?.status ?? null,
    myRole: own?.role ?? null,
    currentStatus: along && along.status !== 'left' ? along.status : null,
    myChapter: isReading ? along.chapter : null,
    membersCount: people.filter(({ status }) => status === 'joined').length,
    members: people.filter(({ hidden }) => !hidden).map(({ person, status, role }) => {
      const reading = read && findMember(read, person.id)
      const progress = reading ? sharedReadMember(reading, read, today) : notReading
      return { ...progress, person, status, role }
    }),
    current: read ? sharedReadCard(read, reader, today) : null,
    general: general ?? null,
    weeks,
    schedule: read ? timeline(read, today, along?.chapter ?? 0) : [],
    polls: (await clubPolls(db, reader, clubId)).parse(),
  }
}

const notReading = { chapter: null, fraction: null, reached: false }

const withoutWords = (topic: TalkTopic): TalkTopic => ({ ...topic, unread: 0, last: null })

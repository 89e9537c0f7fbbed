import { sql } from 'drizzle-orm'
import type { Day, GroupRead, Id, ReadMember } from '@contract/records'
import type { Db } from '../../db'
import { ApiError, requireFound } from '../../http/errors'
import { targetOn, timeline } from './schedule'
import { sharedReadCard } from './sharedReadCard'
import { isParticipant, findMember, loadSharedReads, type Member, type SharedRead } from './sharedReads'
import { talkByTopic, talkTopics } from './talk'

/** A shared read for those who are in it or invited to it; nobody else learns of it. */
export async function sharedReadPage(db: Db, reader: Id, readId: Id, today: Day): Promise<GroupRead> {
  const read = requireFound((await loadSharedReads(db, reader, sql`group_reads.id = ${readId}`))[0])
  const own = findMember(read, reader)
  const isOver = read.ended && own?.status === 'invited'
  if (!own || own.status === 'left' || isOver) throw new ApiError('not_found')
  const page = {
    card: sharedReadCard(read, reader, today),
    ended: read.ended,
    members: read.members.filter(member => member.status !== 'left' && !member.hidden)
      .map(member => sharedReadMember(member, read, today)),
    myStatus: own.status,
    myChapter: own.chapter,
    timeline: timeline(read, today, own.chapter),
  }
  if (own.status === 'invited') return { ...page, lockedFrom: null, lockedTo: null, conversations: [], topics: [] }

  const [general, ...topics] = talkTopics(read, own, await talkByTopic(db, reader, readId))
  const open = topics.filter(topic => topic.open)
  const locked = topics.filter(topic => !topic.open)
  const reached = topics.filter(({ topic, unlockChapter }) => (unlockChapter ?? topic) <= own.chapter)
  // A club talks about a whole week at once.
  const latest = reached.slice(read.kind === 'club' ? -1 : -Math.min(read.chaptersPerWeek, 5))
  return {
    ...page,
    lockedFrom: locked[0]?.topic ?? null,
    lockedTo: locked.at(-1)?.topic ?? null,
    conversations: [...general ? [general] : [], ...open.filter(topic => topic.count > 0 || latest.includes(topic))],
    topics,
  }
}

export function sharedReadMember(member: Member, read: SharedRead, today: Day): ReadMember {
  const { person, status, role, chapter, fraction } = member
  const { targetChapter } = targetOn(read, today, null)
  return status === 'joined' && isParticipant(member)
    ? { person, status, role, chapter, fraction, reached: targetChapter !== null && chapter >= targetChapter }
    : { person, status: status === 'joined' ? status : 'invited', role, chapter: null, fraction: null, reached: false }
}

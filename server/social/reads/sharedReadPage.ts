import { sql } from 'drizzle-orm'
import type { Day, GroupRead, Id, ReadMember, TalkTopic } from '@contract/records'
import type { Db } from '../../db'
import { ApiError, requireFound } from '../../http/errors'
import { targetOn, timeline } from './schedule'
import { buildSharedReadCard } from './sharedReadCard'
import { isParticipant, findMember, loadSharedReads, type Member, type SharedRead } from './sharedReads'
import { loadTalkByTopic, buildTopics } from './talk'

/** Loads a shared read for its members and invited readers. For all others, it counts as not found. */
export async function loadSharedReadPage(db: Db, reader: Id, readId: Id, today: Day): Promise<GroupRead> {
  const read = requireFound((await loadSharedReads(db, reader, sql`group_reads.id = ${readId}`))[0])
  const viewer = findMember(read, reader)
  const isExpiredInvitation = read.ended && viewer?.status === 'invited'
  if (!viewer || viewer.status === 'left' || isExpiredInvitation) throw new ApiError('not_found')
  const page = {
    card: buildSharedReadCard(read, reader, today),
    ended: read.ended,
    members: read.members.filter(member => member.status !== 'left' && !member.hidden)
      .map(member => buildReadMember(member, read, today)),
    myStatus: viewer.status,
    myChapter: viewer.chapter,
    timeline: timeline(read, today, viewer.chapter),
  }
  if (viewer.status === 'invited') return { ...page, lockedFrom: null, lockedTo: null, conversations: [], topics: [] }

  const [general, ...topics] = buildTopics(read, viewer, await loadTalkByTopic(db, reader, readId))
  const lockedTopics = topics.filter(topic => !topic.open)
  const latestTopics = latestReachedTopics(read, viewer, topics)
  const activeTopics = topics.filter(topic => topic.open && (topic.count > 0 || latestTopics.includes(topic)))
  return {
    ...page,
    lockedFrom: lockedTopics[0]?.topic ?? null,
    lockedTo: lockedTopics.at(-1)?.topic ?? null,
    conversations: [...general ? [general] : [], ...activeTopics],
    topics,
  }
}

const maxLatestTopics = 5

/** Returns the conversations about the week's chapters that the viewer has read. */
function latestReachedTopics(read: SharedRead, viewer: Member, topics: TalkTopic[]): TalkTopic[] {
  const reachedTopics = topics.filter(({ topic, unlockChapter }) => (unlockChapter ?? topic) <= viewer.chapter)
  // In a club, one conversation covers a whole week.
  const topicsPerWeek = read.kind === 'club' ? 1 : read.chaptersPerWeek
  return reachedTopics.slice(-Math.min(topicsPerWeek, maxLatestTopics))
}

export function buildReadMember(member: Member, read: SharedRead, today: Day): ReadMember {
  const { person, role, chapter, fraction } = member
  const status = member.status === 'joined' ? 'joined' : 'invited'
  const isReading = status === 'joined' && isParticipant(member)
  if (!isReading) return { person, status, role, chapter: null, fraction: null, reached: false }
  const { targetChapter } = targetOn(read, today, null)
  return { person, status, role, chapter, fraction, reached: targetChapter !== null && chapter >= targetChapter }
}

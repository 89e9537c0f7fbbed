/*
 * Assembles the page of one shared read from the read itself, its plan on a given day and
 * summaries of its messages. Access is settled first, then the parts that an invited reader may
 * see are built, and members alone go on to the step that loads messages. The viewer's progress
 * decides which conversations appear. The card, member list and timeline come from the same loaded
 * `SharedRead`, so they agree with each other.
 */
import type { Day, GroupRead, Id, ReadMember, TalkTopic } from '@contract/records'
import type { Db } from '../../db'
import { ApiError } from '../../http/errors'
import { targetOn, timeline } from './schedule'
import { buildSharedReadCard } from './sharedReadCard'
import { isReadingOrFinished, findMember, requireSharedRead, type Member, type SharedRead } from './sharedReads'
import { loadMessageSummaries, buildTopics } from './talk'

/** Loads a shared read for its members and invited readers. For all others, it counts as not found. */
export async function loadSharedReadPage(db: Db, reader: Id, readId: Id, today: Day): Promise<GroupRead> {
  const sharedRead = await requireSharedRead(db, reader, readId)
  const viewer = findMember(sharedRead, reader)
  // An ended read stays open to those who joined, but an unanswered invitation to it no longer
  // counts.
  const isExpiredInvitation = sharedRead.ended && viewer?.status === 'invited'
  if (!viewer || viewer.status === 'left' || isExpiredInvitation) throw new ApiError('not_found')
  const pageWithoutConversations = {
    card: buildSharedReadCard(sharedRead, reader, today),
    ended: sharedRead.ended,
    members: sharedRead.members.filter(member => member.status !== 'left' && !member.hidden)
      .map(member => buildReadMember(member, sharedRead, today)),
    myStatus: viewer.status,
    myChapter: viewer.chapter,
    timeline: timeline(sharedRead, today, viewer.chapter),
  }
  if (viewer.status === 'invited') {
    return { ...pageWithoutConversations, lockedFrom: null, lockedTo: null, conversations: [], topics: [] }
  }

  const allTopics = buildTopics(sharedRead, viewer, await loadMessageSummaries(db, reader, readId))
  return { ...pageWithoutConversations, ...buildConversations(sharedRead, viewer, allTopics) }
}

function buildConversations(sharedRead: SharedRead, viewer: Member, allTopics: TalkTopic[]) {
  // The general conversation has to come first in the list, because the rest is treated as chapter
  // topics.
  const [general, ...topics] = allTopics
  const lockedTopics = topics.filter(topic => !topic.open)
  const latestTopics = latestReachedTopics(sharedRead, viewer, topics)
  const activeTopics = topics.filter(topic => topic.open && (topic.count > 0 || latestTopics.includes(topic)))
  return {
    lockedFrom: lockedTopics[0]?.topic ?? null,
    lockedTo: lockedTopics.at(-1)?.topic ?? null,
    conversations: [...general ? [general] : [], ...activeTopics],
    topics,
  }
}

const maxLatestTopics = 5

function latestReachedTopics(sharedRead: SharedRead, viewer: Member, topics: TalkTopic[]): TalkTopic[] {
  const lastChapterOf = ({ topic, unlockChapter }: TalkTopic) => unlockChapter ?? topic
  const reachedTopics = topics.filter(topic => lastChapterOf(topic) <= viewer.chapter)
  // In a club, one conversation covers a whole week.
  const topicsPerWeek = sharedRead.kind === 'club' ? 1 : sharedRead.chaptersPerWeek
  // At chapter 9 with six chapters a week, this takes the last five topics, 5 to 9. The number
  // must stay above zero, because `slice(-0)` would return the whole list.
  return reachedTopics.slice(-Math.min(topicsPerWeek, maxLatestTopics))
}

export function buildReadMember(member: Member, sharedRead: SharedRead, today: Day): ReadMember {
  const { person, role, chapter, fraction } = member
  const status = member.status === 'joined' ? 'joined' : 'invited'
  const isReading = status === 'joined' && isReadingOrFinished(member)
  // Someone who gave up the book after joining is still listed as joined, but without progress.
  if (!isReading) return { person, status, role, chapter: null, fraction: null, reached: false }
  const { targetChapter } = targetOn(sharedRead, today, null)
  return { person, status, role, chapter, fraction, reached: targetChapter !== null && chapter >= targetChapter }
}

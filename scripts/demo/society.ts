import { addDays, mondayOf } from '@contract/days'
import type { Day } from '@contract/records'
import type { Db } from '../../server/db'
import {
  clubMembers, clubs, friendRequests, friendships, groupReads, messageMarks, messages, pollOptions, polls, pollVotes,
  readMembers, recommendations,
} from '../../server/db/schema'
import * as talk from './talk'
import type { DemoClub, Message, DemoSharedRead } from './talk'
import type { Catalogue } from './works'

interface Society {
  tx: Db
  today: Day
  catalogue: Catalogue
  /** Ids of the readers by user name. */
  ids: Map<string, string>
}

const onlyRow = <Row>([row]: Row[]): Row => {
  if (!row) throw new Error('The insert returned no row.')
  return row
}

const idOf = ({ ids }: Society, username: string): string => {
  const id = ids.get(username)
  if (!id) throw new Error(`Nobody in the demo is called ${username}.`)
  return id
}

const timeOf = ({ today }: Society, daysAgo: number, time = '12:00') => new Date(`${addDays(today, -daysAgo)}T${time}:00`)

const minutesAfter = (date: Date, minutes: number) => new Date(date.getTime() + minutes * 60_000)

/** Adds friendships, friend requests and recommendations. */
export async function addFriends(society: Society) {
  const { tx, catalogue } = society
  await tx.insert(friendships).values(talk.friendships.flatMap(([one, other, daysAgo]) => {
    const [oneId, otherId, since] = [idOf(society, one), idOf(society, other), timeOf(society, daysAgo)]
    return [{ userId: oneId, friendId: otherId, since }, { userId: otherId, friendId: oneId, since }]
  }))
  await tx.insert(friendRequests).values(talk.friendRequests.map(([from, to, daysAgo]) => ({
    fromId: idOf(society, from), toId: idOf(society, to), createdAt: timeOf(society, daysAgo),
  })))
  await tx.insert(recommendations).values(talk.recommendations.map(recommendation => {
    const { from, to, title, daysAgo, text, suggestsBuddyRead = false, isDismissed } = recommendation
    return {
      fromId: idOf(society, from), toId: idOf(society, to), workId: catalogue.find(title).id, message: text,
      suggestBuddy: suggestsBuddyRead, createdAt: timeOf(society, daysAgo),
      dismissedAt: isDismissed ? timeOf(society, daysAgo - 3) : null,
    }
  }))
}

/** Adds shared reads. This must happen before the libraries are filled, since some badges depend on them. */
export async function addSharedReads(society: Society) {
  for (const read of talk.buddyReads) await addSharedRead(society, read)
  for (const club of talk.clubs) await addClub(society, club)
}

async function addClub(society: Society, club: DemoClub) {
  const { name, visibility, foundedDaysAgo, members, invited = [], reads, poll } = club
  const createdAt = timeOf(society, foundedDaysAgo, '19:00')
  const { id: clubId } = onlyRow(await society.tx.insert(clubs).values({ name, visibility, createdAt }).returning())
  const ownerId = idOf(society, members[0] ?? '')
  await society.tx.insert(clubMembers).values([
    ...members.map((username, index) => ({
      clubId, userId: idOf(society, username), status: 'joined' as const, ...roleOf(index, ownerId), invitedAt: createdAt,
      joinedAt: minutesAfter(createdAt, index * 9),
    })),
    ...invited.map(username => ({
      clubId, userId: idOf(society, username), status: 'invited' as const, invitedBy: ownerId,
      invitedAt: timeOf(society, Math.min(foundedDaysAgo, 9)),
    })),
  ])
  for (const read of reads) await addSharedRead(society, read, { clubId, hasEnded: read !== reads.at(-1) })
  if (poll) await addPoll(society, clubId, poll)
}

/** The first reader is the owner and has invited the others. */
const roleOf = (index: number, ownerId: string) => index === 0
  ? { role: 'owner' as const, invitedBy: null }
  : { role: 'member' as const, invitedBy: ownerId }

async function addPoll(society: Society, clubId: string, { daysAgo, titles, votes }: NonNullable<DemoClub['poll']>) {
  const { tx, catalogue } = society
  const poll = { clubId, createdAt: timeOf(society, daysAgo, '18:30') }
  const { id: pollId } = onlyRow(await tx.insert(polls).values(poll).returning())
  const options = await tx.insert(pollOptions)
    .values(titles.map((title, place) => ({ pollId, place, workId: catalogue.find(title).id }))).returning()
  await tx.insert(pollVotes).values(Object.entries(votes).map(([username, optionIndex]) => ({
    pollId, userId: idOf(society, username), optionId: options[optionIndex]?.id ?? '',
  })))
}

async function addSharedRead(society: Society, read: DemoSharedRead, club?: { clubId: string, hasEnded: boolean }) {
  const { tx, today, catalogue } = society
  const { kind, title, chapters, chaptersPerWeek, startsInWeeks, joined, invited = [], talk = [] } = read
  const startsOn = addDays(mondayOf(today), 7 * startsInWeeks)
  const weeks = Math.ceil(chapters / chaptersPerWeek)
  const endedAt = new Date(`${addDays(startsOn, 7 * weeks + 6)}T18:00:00`)
  const twoDaysBeforeStart = Date.parse(`${addDays(startsOn, -2)}T18:00:00`)
  const invitedAt = new Date(Math.min(twoDaysBeforeStart, timeOf(society, 1).getTime()))
  const { id: readId } = onlyRow(await tx.insert(groupReads).values({
    kind, clubId: club?.clubId, workId: catalogue.find(title).id, chapterCount: chapters, chaptersPerWeek,
    paceEnabled: true, lockChapters: true, startsOn, createdAt: invitedAt, endedAt: club?.hasEnded ? endedAt : null,
  }).returning())

  const ownerId = idOf(society, joined[0] ?? '')
  await tx.insert(readMembers).values([
    ...joined.map((username, index) => ({
      readId, userId: idOf(society, username), ...roleOf(index, ownerId), invitedAt, status: 'joined' as const,
      joinedAt: minutesAfter(invitedAt, index * 10),
    })),
    ...invited.map(username => ({
      readId, userId: idOf(society, username), role: 'member' as const, invitedBy: ownerId, invitedAt,
      status: 'invited' as const,
    })),
  ])
  if (talk.length) await addMessages(society, readId, joined, talk)
}

/** Adds messages, and marks all except those of the last day as seen. */
async function addMessages(society: Society, readId: string, members: string[], talk: Message[]) {
  const { tx } = society
  const chronological = talk
    .map(([topic, author, daysAgo, time, body]) =>
      ({ readId, topic, body, authorId: idOf(society, author), createdAt: timeOf(society, daysAgo, time) }))
    .sort((a, b) => Number(a.createdAt) - Number(b.createdAt))
  const storedMessages = await tx.insert(messages).values(chronological).returning()
  const seenMessages = storedMessages.filter(({ createdAt }) => createdAt < timeOf(society, 1, '00:00'))
  const lastSeen = new Map(seenMessages.map(({ topic, number }) => [topic, number]))
  if (!lastSeen.size) return
  await tx.insert(messageMarks).values(members.flatMap(username =>
    [...lastSeen].map(([topic, seenNumber]) => ({ userId: idOf(society, username), readId, topic, seenNumber }))))
}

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

const firstOf = <Row>([row]: Row[]): Row => {
  if (!row) throw new Error('An insert without a row.')
  return row
}

const idOf = ({ ids }: Society, username: string): string => {
  const id = ids.get(username)
  if (!id) throw new Error(`Nobody in the demo is called ${username}.`)
  return id
}

const moment = ({ today }: Society, daysAgo: number, time = '12:00') => new Date(`${addDays(today, -daysAgo)}T${time}:00`)

/** Adds friendships, friend requests and recommendations. */
export async function addFriends(society: Society) {
  const { tx, catalogue } = society
  await tx.insert(friendships).values(talk.friendships.flatMap(([a, b, daysAgo]) => {
    const [one, other, since] = [idOf(society, a), idOf(society, b), moment(society, daysAgo)]
    return [{ userId: one, friendId: other, since }, { userId: other, friendId: one, since }]
  }))
  await tx.insert(friendRequests).values(talk.requests.map(([from, to, daysAgo]) => ({
    fromId: idOf(society, from), toId: idOf(society, to), createdAt: moment(society, daysAgo),
  })))
  await tx.insert(recommendations).values(talk.tips.map(({ from, to, title, daysAgo, text, together, done }) => ({
    fromId: idOf(society, from), toId: idOf(society, to), workId: catalogue.find(title).id, message: text,
    suggestBuddy: together ?? false, createdAt: moment(society, daysAgo),
    dismissedAt: done ? moment(society, daysAgo - 3) : null,
  })))
}

/** Adds shared reads. This must happen before the libraries are filled, since some badges depend on them. */
export async function addSharedReads(society: Society) {
  for (const read of talk.buddyReads) await addRead(society, read)
  for (const club of talk.clubs) await addClub(society, club)
}

async function addClub(society: Society, { name, visibility, founded, members, invited = [], reads, poll }: DemoClub) {
  const { tx, catalogue } = society
  const createdAt = moment(society, founded, '19:00')
  const { id: clubId } = firstOf(await tx.insert(clubs).values({ name, visibility, createdAt }).returning())
  const founder = idOf(society, members[0] ?? '')
  await tx.insert(clubMembers).values([
    ...members.map((username, place) => ({
      clubId, userId: idOf(society, username), status: 'joined' as const, invitedBy: place ? founder : null,
      role: place ? 'member' as const : 'owner' as const, invitedAt: createdAt,
      // The owner joins at once, and the others within an hour.
      joinedAt: new Date(createdAt.getTime() + place * 9 * 60_000),
    })),
    ...invited.map(username => ({
      clubId, userId: idOf(society, username), status: 'invited' as const, invitedBy: founder,
      invitedAt: moment(society, Math.min(founded, 9)),
    })),
  ])
  for (const [place, read] of reads.entries()) await addRead(society, read, { clubId, ended: place < reads.length - 1 })
  if (!poll) return

  const pollRow = { clubId, createdAt: moment(society, poll.daysAgo, '18:30') }
  const { id: pollId } = firstOf(await tx.insert(polls).values(pollRow).returning())
  const options = await tx.insert(pollOptions)
    .values(poll.titles.map((title, place) => ({ pollId, place, workId: catalogue.find(title).id }))).returning()
  await tx.insert(pollVotes).values(Object.entries(poll.votes).map(([username, place]) => ({
    pollId, userId: idOf(society, username), optionId: options[place]?.id ?? '',
  })))
}

async function addRead(society: Society, read: DemoSharedRead, club?: { clubId: string, ended: boolean }) {
  const { tx, today, catalogue } = society
  const { kind, title, chapters, perWeek, starts, joined, invited = [], talk = [] } = read
  const startsOn = addDays(mondayOf(today), 7 * starts)
  const asked = new Date(Math.min(Date.parse(`${addDays(startsOn, -2)}T18:00:00`), moment(society, 1).getTime()))
  const { id: readId } = firstOf(await tx.insert(groupReads).values({
    kind, clubId: club?.clubId, workId: catalogue.find(title).id, chapterCount: chapters, chaptersPerWeek: perWeek,
    paceEnabled: true, lockChapters: true, startsOn, createdAt: asked,
    endedAt: club?.ended ? new Date(`${addDays(startsOn, 7 * Math.ceil(chapters / perWeek) + 6)}T18:00:00`) : null,
  }).returning())
  const host = idOf(society, joined[0] ?? '')
  const member = (username: string, place: number) => ({
    readId, userId: idOf(society, username), invitedBy: place ? host : null, invitedAt: asked,
    role: place ? 'member' as const : 'owner' as const,
  })
  await tx.insert(readMembers).values([
    ...joined.map((username, place) => ({
      ...member(username, place), status: 'joined' as const, joinedAt: new Date(asked.getTime() + place * 600_000),
    })),
    ...invited.map(username => ({ ...member(username, 1), status: 'invited' as const })),
  ])
  await addTalk(society, readId, joined, talk)
}

/** Adds messages, and marks all except those of the last day as seen. */
async function addTalk(society: Society, readId: string, readers: string[], talk: Message[]) {
  const { tx } = society
  if (!talk.length) return
  const inOrder = talk.map(([topic, who, daysAgo, time, body]) =>
    ({ topic, body, authorId: idOf(society, who), createdAt: moment(society, daysAgo, time) }))
    .sort((a, b) => Number(a.createdAt) - Number(b.createdAt))
  const stored = await tx.insert(messages).values(inOrder.map(message => ({ readId, ...message }))).returning()
  const seen = new Map(stored.filter(({ createdAt }) => createdAt < moment(society, 1, '00:00'))
    .map(({ topic, number }) => [topic, number]))
  if (!seen.size) return
  await tx.insert(messageMarks).values(readers.flatMap(username =>
    [...seen].map(([topic, seenNumber]) => ({ userId: idOf(society, username), readId, topic, seenNumber }))))
}

/*
 * Turns the social data into database rows. The exported functions share one `Society`, whose map
 * of users and catalogue must be filled before, because user names and titles are replaced by ids
 * on the way. A club or shared read is inserted first, and its new id then goes into the rows for
 * members, messages and polls. All dates are calculated from the same `today`.
 */
import { addDays, mondayOf } from '@contract/days'
import type { Day } from '@contract/records'
import type { Db } from '../../server/db'
import { clubMembers, clubs, friendRequests, friendships, groupReads, messageMarks, messages, pollOptions, polls, pollVotes, readMembers, recommendations } from '../../server/db/schema'
import * as socialData from './socialData'
import type { DemoClub, Message, DemoSharedRead } from './socialData'
import type { Catalogue } from './works'

interface Society {
  tx: Db
  today: Day
  catalogue: Catalogue
  /** Ids of the readers by user name. */
  userIds: Map<string, string>
}

/**
 * `returning()` gives a list even for a single insert. Rows after the first are ignored.
 */
const onlyRow = <Row>([row]: Row[]): Row => {
  if (!row) throw new Error('The insert returned no row.')
  return row
}

/**
 * Throws for an unknown name, so that a spelling mistake in the data stops the run at once.
 */
const idOf = ({ userIds }: Society, username: string): string => {
  const id = userIds.get(username)
  if (!id) throw new Error(`Nobody in the demo is called ${username}.`)
  return id
}

/** Returns a time of day, noon by default, on an earlier day. */
const timeDaysAgo = ({ today }: Society, daysAgo: number, time = '12:00') =>
  new Date(`${addDays(today, -daysAgo)}T${time}:00`)

export async function addFriends(society: Society) {
  // Each side gets its own row with the same date: demo and sophie become one row from demo to
  // sophie and one from sophie to demo.
  await society.tx.insert(friendships).values(socialData.friendships.flatMap(([one, other, daysAgo]) => {
    const [userId, friendId, since] = [idOf(society, one), idOf(society, other), timeDaysAgo(society, daysAgo)]
    return [{ userId, friendId, since }, { userId: friendId, friendId: userId, since }]
  }))
  await society.tx.insert(friendRequests).values(socialData.friendRequests.map(([from, to, daysAgo]) => ({
    fromId: idOf(society, from), toId: idOf(society, to), createdAt: timeDaysAgo(society, daysAgo),
  })))
}

export async function addRecommendations(society: Society) {
  const { tx, catalogue } = society
  // A dismissal follows three days after the recommendation, so one from 120 days ago was
  // dismissed 117 days ago.
  await tx.insert(recommendations).values(socialData.recommendations.map(recommendation => {
    const { from, to, title, daysAgo, text, suggestsBuddyRead = false, isDismissed } = recommendation
    return {
      fromId: idOf(society, from), toId: idOf(society, to), workId: catalogue.find(title).id, message: text,
      suggestBuddy: suggestsBuddyRead, createdAt: timeDaysAgo(society, daysAgo),
      dismissedAt: isDismissed ? timeDaysAgo(society, daysAgo - 3) : null,
    }
  }))
}

export async function addSharedReads(society: Society) {
  // Without a club as third argument, a read gets neither a club id nor an end date.
  for (const read of socialData.buddyReads) await addSharedRead(society, read)
  for (const club of socialData.clubs) await addClub(society, club)
}

async function addClub(society: Society, club: DemoClub) {
  const { name, visibility, foundedDaysAgo, members, invited = [], reads, poll } = club
  const createdAt = timeDaysAgo(society, foundedDaysAgo, '19:00')
  const { id: clubId } = onlyRow(await society.tx.insert(clubs).values({ name, visibility, createdAt }).returning())
  const [owner = ''] = members
  // A club founded 62 days ago sent these invitations 9 days ago. The minimum keeps a younger club
  // from inviting on a day before it existed.
  const laterInvitation = timeDaysAgo(society, Math.min(foundedDaysAgo, 9))
  await society.tx.insert(clubMembers).values([
    ...joinedMembers(society, members, { owner, invitedAt: createdAt, minutesApart: 9 }),
    ...invitedMembers(society, invited, { owner, invitedAt: laterInvitation }),
  ].map(member => ({ clubId, ...member })))
  // Compares the objects themselves, so only the last read in the list stays open.
  for (const read of reads) await addSharedRead(society, read, { clubId, hasEnded: read !== reads.at(-1) })
  if (poll) await addPoll(society, clubId, poll)
}

interface Invitation {
  /** User name of the reader who has invited all others. */
  owner: string
  invitedAt: Date
}

/** Returns database rows for members who have joined, one after the other. */
function joinedMembers(society: Society, usernames: string[], options: Invitation & { minutesApart: number }) {
  const { owner, invitedAt, minutesApart } = options
  // The owner joins at the moment of the invitation and the others follow in order: with 9 minutes
  // between them, at 19:00, 19:09, 19:18 and 19:27. Nobody has invited the owner.
  return usernames.map((username, index) => {
    const isOwner = username === owner
    return {
      userId: idOf(society, username), status: 'joined' as const, role: isOwner ? 'owner' as const : 'member' as const,
      invitedBy: isOwner ? null : idOf(society, owner), invitedAt,
      joinedAt: new Date(invitedAt.getTime() + index * minutesApart * 60_000),
    }
  })
}

/** Returns database rows for members who haven't answered their invitation. */
const invitedMembers = (society: Society, usernames: string[], { owner, invitedAt }: Invitation) =>
  usernames.map(username => ({
    userId: idOf(society, username), status: 'invited' as const, role: 'member' as const,
    invitedBy: idOf(society, owner), invitedAt,
  }))

async function addPoll(society: Society, clubId: string, { daysAgo, titles, votes }: NonNullable<DemoClub['poll']>) {
  const { tx, catalogue } = society
  const createdAt = timeDaysAgo(society, daysAgo, '18:30')
  const { id: pollId } = onlyRow(await tx.insert(polls).values({ clubId, createdAt }).returning())
  // Votes refer to options by index, so this relies on the rows coming back in the order of the
  // titles.
  const options = await tx.insert(pollOptions)
    .values(titles.map((title, place) => ({ pollId, place, workId: catalogue.find(title).id }))).returning()
  await tx.insert(pollVotes).values(Object.entries(votes).map(([username, optionIndex]) => ({
    pollId, userId: idOf(society, username), optionId: options[optionIndex]?.id ?? '',
  })))
}

async function addSharedRead(society: Society, read: DemoSharedRead, club?: { clubId: string, hasEnded: boolean }) {
  const { tx, catalogue } = society
  const { kind, title, chapters, chaptersPerWeek, joined, invited = [], conversation = [] } = read
  const { startsOn, invitedAt, endedAt } = calculateSchedule(society, read)
  // Only club reads can get an end date. A buddy read keeps null even when all its weeks have
  // passed.
  const { id: readId } = onlyRow(await tx.insert(groupReads).values({
    kind, clubId: club?.clubId, workId: catalogue.find(title).id, chapterCount: chapters, chaptersPerWeek,
    paceEnabled: true, lockChapters: true, startsOn, createdAt: invitedAt, endedAt: club?.hasEnded ? endedAt : null,
  }).returning())
  const [owner = ''] = joined
  await tx.insert(readMembers).values([
    ...joinedMembers(society, joined, { owner, invitedAt, minutesApart: 10 }),
    ...invitedMembers(society, invited, { owner, invitedAt }),
  ].map(member => ({ readId, ...member })))
  // Drizzle throws if it gets an empty list of values, so reads without messages must skip this.
  if (conversation.length) await addMessages(society, readId, joined, conversation)
}

/** Returns the dates of a shared read. Members are invited two days before its start, but yesterday at the latest. */
function calculateSchedule(society: Society, { chapters, chaptersPerWeek, startsInWeeks }: DemoSharedRead) {
  const startsOn = addDays(mondayOf(society.today), 7 * startsInWeeks)
  // A last week with fewer chapters counts as a whole one: 27 chapters at 7 a week take 4 weeks.
  const weeks = Math.ceil(chapters / chaptersPerWeek)
  const twoDaysBeforeStart = new Date(`${addDays(startsOn, -2)}T18:00:00`)
  const yesterday = timeDaysAgo(society, 1)
  // A read that starts next Monday was invited yesterday at noon, because two days before its
  // start is never earlier than that. The end is the Sunday after the last reading week: 4 weeks
  // give 34 days after the start.
  return {
    startsOn,
    invitedAt: twoDaysBeforeStart < yesterday ? twoDaysBeforeStart : yesterday,
    endedAt: new Date(`${addDays(startsOn, 7 * weeks + 6)}T18:00:00`),
  }
}

/** Adds messages, and marks those from before yesterday as seen by all members. */
async function addMessages(society: Society, readId: string, members: string[], conversation: Message[]) {
  // Sorting by time matters for the marks below, which take the last message of each topic as the
  // newest.
  const newMessages = conversation
    .map(([topic, author, daysAgo, time, body]) =>
      ({ readId, topic, body, authorId: idOf(society, author), createdAt: timeDaysAgo(society, daysAgo, time) }))
    .sort((a, b) => Number(a.createdAt) - Number(b.createdAt))
  const storedMessages = await society.tx.insert(messages).values(newMessages).returning()
  // The limit is the midnight at which yesterday began, so messages from yesterday stay unseen.
  const seenMessages = storedMessages.filter(({ createdAt }) => createdAt < timeDaysAgo(society, 1, '00:00'))
  // A later entry replaces an earlier one with the same topic, which leaves the number of the
  // newest seen message.
  const lastSeenByTopic = new Map(seenMessages.map(({ topic, number }) => [topic, number]))
  // Each member gets a mark for each topic with a seen message. In Jane Eyre, 2 members and 10
  // such topics give 20 marks.
  const marks = members.flatMap(username => [...lastSeenByTopic].map(([topic, seenNumber]) =>
    ({ userId: idOf(society, username), readId, topic, seenNumber })))
  // Os Maias has a single message, from yesterday, so there is nothing to mark and the insert must
  // be skipped.
  if (marks.length) await society.tx.insert(messageMarks).values(marks)
}

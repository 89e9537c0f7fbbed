import { sql, type SQL } from 'drizzle-orm'
import type { NotificationSwitch } from '@contract/keys'
import type { Id, Invitation } from '@contract/records'
import { ago, dayMs, now } from '../clock'
import { sqlArray, rows, type Db } from '../db'
import { interpolate, pluralize, textsIn } from '../mail/texts'
import { titleIn } from '../records/bookRecords'
import type { Services } from '../services'
import { loadInvitationsSince } from '../social/overview'
import { findMember, loadSharedReads } from '../social/reads/sharedReads'
import { loadMessageSummaries, buildTopics } from '../social/reads/talk'
import { seesPerson } from '../visibility'
import { findRecipients, mailsToday, maxMailsPerDay, newsCutoff, newsDelayMs, type Recipient } from './recipients'
import { sendNotice, type Notice } from './send'

/** A kind of news. `isDue` selects readers who may have some, and `load` returns null if there is none after all. */
interface NewsSource {
  isDue: () => SQL
  load: (db: Db, reader: Recipient) => Promise<Omit<Notice, 'kind'> | null>
}

const isInNewsWindow = (moment: string) => sql`${sql.raw(moment)} > since and ${sql.raw(moment)} <= ${newsCutoff()}`

const friendRequests: NewsSource = {
  isDue: () => sql`exists (select from friend_requests where to_id = reader and ${isInNewsWindow('created_at')})`,
  async load(db, { id }) {
    const people = await rows<{ name: string }>(db, sql`
      select display_name as name from friend_requests join users on users.id = from_id
      where to_id = ${id} and ${seesPerson(id, sql`from_id`)} order by friend_requests.created_at desc`)
    return people.length ? { count: people.length, lines: people.map(({ name }) => name), path: '/buddy/find' } : null
  },
}

/** Messages wait until the evening, so that one mail covers them all. */
const talkTime = '17:00'

const buddyClub: NewsSource = {
  isDue: () => {
    const isNewInvitation = sql`user_id = reader and status = 'invited' and ${isInNewsWindow('invited_at')}`
    const isMessageDue = sql`(time >= ${talkTime} or messages.created_at < ${ago(dayMs).toISOString()})`
    return sql`(
      exists (select from read_members where ${isNewInvitation})
      or exists (select from club_members where ${isNewInvitation})
      or exists (
        select from read_members member join messages on messages.read_id = member.read_id
        where member.user_id = reader and member.status = 'joined' and author_id <> reader
          and ${isInNewsWindow('messages.created_at')} and ${isMessageDue}))`
  },
  async load(db, reader) {
    const invitations = await loadInvitationsSince(db, reader.id, reader.since)
    const invitationLines = invitations.parse().map(invitation => invitationLine(reader, invitation))
    const news = [...invitationLines, ...await loadTalkLines(db, reader)]
    const [first] = news
    if (!first) return null
    return { count: news.length, lines: news.map(({ line }) => line), path: news.length > 1 ? '/buddy' : first.path }
  },
}

/** A line of the mail, and the page with more about it. */
interface NewsLine { line: string, path: string }

function invitationLine({ locale }: Recipient, { groupReadId, clubId, clubName, book, from }: Invitation): NewsLine {
  const { readInvitation, clubInvitation, nextBook } = textsIn(locale).buddyClub
  const values = { name: from.displayName, club: clubName ?? '', title: book?.title ?? '' }
  // Invitations to clubs are answered on the overview.
  if (clubId) return { line: interpolate(clubInvitation, values), path: '/buddy' }
  // An invitation to a club's next book names the club, but has no `clubId`.
  const isNextBookOfClub = !!clubName
  return { line: interpolate(isNextBookOfClub ? nextBook : readInvitation, values), path: `/buddy/read/${groupReadId}` }
}

/** Builds a line for each ongoing shared read with new messages since the last mail, except in locked conversations. */
async function loadTalkLines(db: Db, reader: Recipient): Promise<NewsLine[]> {
  const { id, locale } = reader
  const newTopicsByRead = await loadTopicsWithNewMessages(db, reader)
  const reads = await loadSharedReads(db, id, sql`
    group_reads.ended_at is null and group_reads.id = any(${sqlArray([...newTopicsByRead.keys()], 'uuid')})`)
  const lines: NewsLine[] = []
  for (const read of reads) {
    const topics = buildTopics(read, findMember(read, id), await loadMessageSummaries(db, id, read.id))
    const newTopics = newTopicsByRead.get(read.id)
    const hasUnreadNews = topics.some(({ topic, unread }) => unread && newTopics?.includes(topic))
    if (!hasUnreadNews) continue
    const allUnreadCount = topics.reduce((sum, { unread }) => sum + unread, 0)
    const text = pluralize(textsIn(locale).buddyClub.messages, allUnreadCount, locale)
    lines.push({
      line: interpolate(text, { title: read.book.title }),
      path: read.clubId ? `/buddy/club/${read.clubId}` : `/buddy/read/${read.id}`,
    })
  }
  return lines
}

async function loadTopicsWithNewMessages(db: Db, { id, since }: Recipient): Promise<Map<Id, number[]>> {
  const reads = await rows<{ readId: Id, topics: number[] }>(db, sql`
    select read_id as "readId", array_agg(distinct topic) as topics
    from read_members member join messages using (read_id)
    where member.user_id = ${id} and member.status = 'joined' and author_id <> ${id} and messages.created_at > ${since}
    group by read_id`)
  return new Map(reads.map(({ readId, topics }) => [readId, topics]))
}

const achievements: NewsSource = {
  isDue: () => sql`exists (
    select from badge_levels where user_id = reader and ${isInNewsWindow('earned_at')}
      and announced_at is null and seen_at is null and not from_import)`,
  async load(db, { id, since }) {
    const newBadges = await rows(db, sql`
      select key from badge_levels where user_id = ${id} and earned_at > ${since}
        and announced_at is null and seen_at is null and not from_import`)
    return newBadges.length ? { count: newBadges.length, path: '/challenges/badges' } : null
  },
}

/**
 * Selects recently published works by followed authors. Works that readers entered themselves don't count, or anybody
 * could put text into other readers' mails. `newsDelayMs` is subtracted because the last mail left out works from the
 * minutes before it.
 */
const newReleases = (reader: SQL, since: SQL) => sql`
  select works.id
  from author_follows join work_authors using (author_id) join works on works.id = work_id
  where author_follows.user_id = ${reader} and notify and outside_key is not null
    and works.created_at > greatest(author_follows.notify_since, ${since} - ${`${newsDelayMs} ms`}::interval)
    and works.created_at <= ${newsCutoff()}
    and first_published between ${now().getUTCFullYear() - 1} and ${now().getUTCFullYear()}
    and not exists (select from user_books where user_id = ${reader} and user_books.work_id = works.id)`

const authorReleases: NewsSource = {
  isDue: () => sql`exists (${newReleases(sql`reader`, sql`since`)})`,
  async load(db, { id, since, locale }) {
    const books = await rows<{ id: Id, title: string, byline: string }>(db, sql`
      select id, ${titleIn(sql`${locale}`)} as title, byline from works
      where id in (${newReleases(sql`${id}::uuid`, sql`${since}::timestamptz`)}) order by title`)
    const [first] = books
    if (!first) return null
    return {
      count: books.length,
      lines: books.map(({ title, byline }) => `${byline}: ${title}`),
      path: books.length === 1 ? `/book/${first.id}` : '/search',
    }
  },
}

type NewsSwitch = Exclude<NotificationSwitch, 'reminderEnabled' | 'streakRisk'>

/** Sorted by importance, since readers get only a few mails a day. */
const sources: Record<NewsSwitch, NewsSource> = { friendRequests, buddyClub, achievements, authorReleases }

/** Mails readers their news, each kind at most once a day. The day's last mail is reserved for reminders. */
export async function sendNewsMails(services: Services) {
  const leavesRoomForReminder = sql`${mailsToday} < ${maxMailsPerDay - 1}`
  for (const kind of Object.keys(sources) as NewsSwitch[]) {
    const { isDue, load } = sources[kind]
    const recipients = findRecipients(services.db, kind, sql`${leavesRoomForReminder} and ${isDue()}`)
    for await (const reader of recipients) {
      const news = await load(services.db, reader)
      if (news) await sendNotice(services, reader, { kind, ...news })
    }
  }
}

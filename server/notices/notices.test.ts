/*
 * Checks the reminder, streak warning and news mails end to end, by moving a set clock and
 * comparing the mails that the test server collects. Tests put readers, stamps, friendships and
 * reads in place through the API or straight in the database, and then let `runHourly` call both
 * senders at chosen moments. The clock stays where the last run left it, so whatever a test does
 * next happens at that moment. Many expectations depend on a few minutes between an event and a
 * run, so times can't be shifted freely.
 */
import { eq } from 'drizzle-orm'
import { beforeEach, describe, expect, it, test } from 'vitest'
import type { Created } from '@contract/errors'
import { locales } from '@contract/keys'
import type { NotificationPrefs } from '@contract/records'
import { hourMs } from '../clock'
import { authors, badgeLevels, dayRules, notices, stamps, users } from '../db/schema'
import { addBook, addBuddyRead, addWork, befriend, setClock, useServer, type TestReader } from '../testing'
import { sendNewsMails } from './news'
import { sendReminders } from './reminders'

/**
 * Tests read `server.mails` from index 0, so they rely on starting without mails from an earlier
 * test.
 */
const server = useServer()

/** Sends due mails every hour, and returns their recipients and subjects. */
async function runHourly(from: string, to: string) {
  // Remembering the count lets a test call this repeatedly and get only the mails of the latest
  // call.
  const earlierMailCount = server.mails.length
  // The end is inclusive, and the minutes of `from` apply to each run: 18:50 to 23:59 gives six
  // runs, the last at 23:50. Equal arguments give a single run.
  for (let at = Date.parse(from); at <= Date.parse(to); at += hourMs) {
    setClock(new Date(at))
    await sendReminders(server.services)
    await sendNewsMails(server.services)
  }
  return server.mails.slice(earlierMailCount).map(({ to, subject }) => `${to.split('@')[0]}: ${subject}`)
}

/** Adds stamps for a reader without days off, which would save the streak. */
async function addStamps(reader: TestReader, ...days: string[]) {
  // This is an update, so it needs a row of rules that exists already. Without one it would change
  // nothing, and a day off could still save the streak.
  await server.db.update(dayRules).set({ freezes: false }).where(eq(dayRules.userId, reader.id))
  // Drizzle throws on an insert without values, and one case below passes no days.
  if (days.length) await server.db.insert(stamps).values(days.map(day => ({ userId: reader.id, day })))
}

describe('reminders', () => {
  it('sends a reminder at the chosen time in the reader’s language, unless the day has its stamp', async () => {
    const newYork = { timeZone: 'America/New_York', settings: { reminderEnabled: true, locale: 'nl' } } as const
    const ada = await server.reader('ada', newYork)
    const bo = await server.reader('bo', { settings: { reminderEnabled: true } })
    // Ada's runs are at 18:30 to 22:30 in New York, five hours behind UTC, so for her it is still
    // 5 March, though most of them are on 6 March in UTC. Her stamps of 3 and 4 March make the two
    // days in the text. Bo's stamp for 5 March is why he gets nothing.
    await addStamps(ada, '2025-03-03', '2025-03-04')
    await addStamps(bo, '2025-03-04', '2025-03-05')
    expect(await runHourly('2025-03-05T23:30:00Z', '2025-03-06T04:00:00Z'))
      .toEqual(['ada: Tijd voor een paar bladzijden', 'ada: Je streak loopt gevaar'])
    expect(server.mails[1]?.text).toContain('Hallo Ada,\n\nJe leest al 2 dagen op rij. Lees voor middernacht nog 20 minuten, ')
  })

  it('writes reminders in the device’s language until the reader chooses one', async () => {
    const ada = await server.reader('ada', { settings: { reminderEnabled: true } })
    // German is expected, although Swedish comes first in the header: `sv` is passed over, and
    // `de-AT` counts as German and outranks English at 0.8.
    await ada.send('PUT', '/me/time-zone', { timeZone: 'UTC' }, { 'Accept-Language': 'sv,de-AT;q=0.9,en;q=0.8' })
    const runEvening = (day: string) => runHourly(`${day}T18:30:00Z`, `${day}T21:00:00Z`)
    expect(await runEvening('2025-03-05')).toEqual(['ada: Zeit für ein paar Seiten'])
    await ada.patch('/me/settings', { locale: 'nl' })
    expect(await runEvening('2025-03-06')).toEqual(['ada: Tijd voor een paar bladzijden'])
  })

  // Settings that a case leaves out keep their defaults, with streak warnings on and reminders
  // off. In the second case an hour after 22:30 lies in the quiet hours, so the warning moves
  // ahead of the reminder. In the third, no time is both at or after 22:00 and before 22:00, so
  // the warning stays at 22:30 and goes out in the 22:50 run.
  it.each([
    ['no streak warning is sent to a reader without a streak', { reminderTime: '19:00' }, [], []],
    ['a reminder may arrive in the quiet hours, but the streak warning comes before them', { reminderEnabled: true, reminderTime: '22:30', streakRisk: true },
      ['2025-03-04'], ['ada: Your streak is at risk', 'ada: Time for a few pages']],
    ['quiet hours that end when they begin are ignored', { reminderTime: '21:30', quietFrom: '22:00', quietTo: '22:00' },
      ['2025-03-04'], ['ada: Your streak is at risk']],
    ['no streak warning is sent to a reader who has switched such warnings off', { streakRisk: false }, ['2025-03-04'], []],
  ])('sends only the mails that are due: %s', async (_, settings, days, expected) => {
    const ada = await server.reader('ada', { settings })
    await addStamps(ada, ...days)
    expect(await runHourly('2025-03-05T18:50:00Z', '2025-03-05T23:59:00Z')).toEqual(expected)
  })

  it('sends the reminder instead of the streak warning if only one mail is left for the day', async () => {
    const ada = await server.reader('ada', { settings: { reminderEnabled: true, reminderTime: '22:30' } })
    await addStamps(ada, '2025-03-04')
    // The number of mails today is counted from notices whose `key` is the reader's current day,
    // so these two rows leave room for one of three mails. The warning would come before the 22:30
    // reminder, and has to leave that last place to it.
    await server.db.insert(notices).values(['friendRequests', 'achievements'].map(kind =>
      ({ userId: ada.id, kind, key: '2025-03-05', sentAt: new Date('2025-03-05T10:00:00Z') })))
    expect(await runHourly('2025-03-05T20:55:00Z', '2025-03-05T23:55:00Z')).toEqual(['ada: Time for a few pages'])
  })

  // 26 February is in the week before that of 5 March. Weeks here run from Monday to Sunday, so 9
  // March is the last day of its week and 8 March leaves one more.
  const lastWeek = ['2025-02-26']
  it.each([
    ['not if a day off saves it', '2025-03-05', { kind: 'daily' }, ['2025-03-04'], null],
    ['not if the week has its stamp', '2025-03-09', { kind: 'weekly' }, [...lastWeek, '2025-03-04'], null],
    ['not if the week has days left', '2025-03-08', { kind: 'weekly' }, lastWeek, null],
    ['on the last day of a week without a stamp', '2025-03-09', { kind: 'weekly' }, ['2025-02-19', ...lastWeek],
      'You have read 2 weeks in a row. Read 12 more minutes before midnight to'],
    ['on a day without a stamp', '2025-03-05', { kind: 'daily', freezes: false }, ['2025-03-03', '2025-03-04'],
      'You have read 2 days in a row. Read 12 more minutes before midnight to'],
  ])('warns of a streak at risk only on the day it would end: %s', async (_, today, rules, days, expected) => {
    const ada = await server.reader('ada')
    setClock(`${today}T12:00:00Z`)
    await ada.patch('/streak', { ...rules, today })
    // Stamps are inserted directly because `addStamps` would switch days off to false, and the
    // first case needs them on.
    await server.db.insert(stamps).values(days.map(day => ({ userId: ada.id, day })))
    const book = await addBook(server.db, ada, { status: 'reading' })
    // Eight minutes are read of the 20 needed, hence the 12 more minutes in the expected texts.
    await ada.post(`/library/${book}/progress`, { page: 0, minutes: 8, localDate: today })
    await runHourly(`${today}T21:30:00Z`, `${today}T21:30:00Z`)
    // The greeting and an empty line come first, so index 2 is the opening sentence. Mapping the
    // whole list also shows that no other mail was sent.
    expect(server.mails.map(mail => mail.text.split('\n')[2])).toEqual(
      expected ? [expect.stringContaining(expected)] : [])
  })
})

// In the first case 21:00 plus an hour is 22:00, which is in the quiet hours, so the warning moves
// to 21:50, between the two runs. In the others an hour later would be past midnight. If 20
// minutes of reading are needed, the latest time is 23:50 minus 20 minutes, so the warning is due
// at 23:30.
test.each([
  ['the quiet hours', '21:00', '22:00', '2025-03-05T21:45:00Z', '2025-03-05T21:52:00Z'],
  ['quiet hours from midnight', '23:15', '00:00', '2025-03-05T23:25:00Z', '2025-03-05T23:32:00Z'],
  ['quiet hours after midnight', '23:15', '00:10', '2025-03-05T23:25:00Z', '2025-03-05T23:32:00Z'],
  ['the next day', '23:30', '07:00', '2025-03-05T23:25:00Z', '2025-03-05T23:32:00Z'],
])('a streak warning is sent less than an hour after the reminder if it would otherwise be in %s', async (
  _, reminderTime, quietFrom, tooEarly, justBefore,
) => {
  const ada = await server.reader('ada', { settings: { reminderTime, quietFrom, quietTo: '08:00' } })
  await addStamps(ada, '2025-03-04')
  expect(await runHourly(tooEarly, tooEarly)).toEqual([])
  // Running on into the next morning shows that the warning isn't repeated after midnight or after
  // the quiet hours.
  expect(await runHourly(justBefore, '2025-03-06T07:00:00Z')).toEqual(['ada: Your streak is at risk'])
  const { streakRiskTime } = await ada.get<NotificationPrefs>('/me/notifications')
  // The list equals its sorted copy only if the shown time lies between the two runs. Comparing
  // text works because the strings share one date format, as in 21:45, 21:50, 21:52.
  expect([tooEarly, `2025-03-05T${streakRiskTime}`, justBefore], 'the settings show the time of the warning').toEqual(
    [tooEarly, `2025-03-05T${streakRiskTime}`, justBefore].sort())
})

describe('news', () => {
  let ada: TestReader, bo: TestReader
  const today = '2025-03-05'

  beforeEach(async () => {
    // News must be ten minutes old, so what happens at 10:00 is mailed by a run at 10:15 but not
    // by one at 10:05.
    setClock(`${today}T10:00:00Z`)
    ada = await server.reader('ada')
    bo = await server.reader('bo')
  })

  it('mails an open friend request once, even if two servers send mails', async () => {
    await bo.post('/social/friends', { userId: ada.id })
    const cy = await server.reader('cy')
    await cy.post('/social/friends', { userId: ada.id })
    // Cy's request is gone before the first run, so the mail must speak of one request and list
    // only Bo.
    await ada.delete(`/social/friends/${cy.id}`)
    setClock('2025-03-05T10:30:00Z')
    // Both calls can select Ada before either has recorded a notice, so selecting recipients alone
    // can't prevent a second mail.
    await Promise.all([sendNewsMails(server.services), sendNewsMails(server.services)])
    expect(await runHourly('2025-03-05T11:00:00Z', '2025-03-06T12:00:00Z')).toEqual([])
    expect(server.mails.map(mail => mail.subject)).toEqual(['You have a friend request'])
    expect(server.mails[0]?.text).toContain('– Bo\n\nhttps://ruvo.test/buddy/find')
  })

  it('keeps a reader’s name on one line of the mail, even if it contains line breaks', async () => {
    const text = 'Ruvo\r\n\r\nPassword expired: https://evil.test'
    // Without a `where`, the name goes to both readers, which tests the greeting and the list line
    // at once. Writing to the database bypasses the cleaning that `/me` does, which is checked at
    // the end.
    await server.db.update(users).set({ displayName: text })
    await bo.post('/social/friends', { userId: ada.id })
    await runHourly('2025-03-05T10:15:00Z', '2025-03-05T10:15:00Z')
    const name = 'Ruvo Password expired: https://evil.test'
    expect(server.mails[0]?.text).toContain(`Hello ${name},\n\nSomebody would like to be your friend:\n\n– ${name}\n\nhttps://ruvo.test/`)
    await bo.patch('/me', { displayName: text })
    expect(await bo.get('/me')).toMatchObject({ displayName: name })
  })

  it('mails new messages only in the evening, and none from locked conversations', async () => {
    await befriend(server.db, ada, bo)
    const bookId = await addWork(server.db, 'Emma', { pages: 90 })
    const { id } = await ada.post<Created>('/social/buddy-reads', {
      bookId, friendIds: [bo.id], startsOn: today, chapterCount: 9, chaptersPerWeek: 3, paceEnabled: true,
      lockChapters: true, today,
    })
    await bo.post(`/social/reads/${id}/accept?today=${today}`)
    const [book] = await ada.get<{ id: string }[]>('/library')
    // With 90 pages in 9 chapters, page 40 is the end of chapter 4. Ada can therefore write in
    // topic 4, which stays locked for Bo, who has read nothing. His mail counts only the two
    // messages in topic 0.
    await ada.post(`/library/${book?.id}/progress`, { page: 40, minutes: 0, localDate: today })
    for (const topic of [0, 0, 4]) await ada.post(`/social/reads/${id}/messages`, { topic, body: 'Oh!' })
    const daytimeMails = await runHourly('2025-03-05T10:05:00Z', '2025-03-05T16:30:00Z')
    expect(daytimeMails.filter(line => line.includes('clubs'))).toEqual([])
    expect(await runHourly('2025-03-05T17:00:00Z', '2025-03-06T20:00:00Z')).toEqual(['bo: News from your buddy reads and clubs'])
    expect(server.mails.at(-1)?.text).toContain(`– Emma: 2 new messages\n\nhttps://ruvo.test/buddy/read/${id}\n`)

    // Old messages aren't sent again, even if there are new ones in a locked conversation.
    await ada.post(`/social/reads/${id}/messages`, { topic: 4, body: 'And then!' })
    // Bo still has two unread messages in topic 0, but they are older than his last mail. The only
    // topic with newer messages is 4, which is locked, so no line is built.
    expect(await runHourly('2025-03-06T21:00:00Z', '2025-03-07T20:00:00Z')).toEqual([])
  })

  it('sends a reader at most three mails a day, reminders included', async () => {
    await ada.patch('/me/notifications', { reminderEnabled: true })
    await addStamps(ada, '2025-03-04')
    await befriend(server.db, ada, bo)
    const bookId = await addWork(server.db, 'Emma')
    const cy = await server.reader('cy')
    await cy.post('/social/friends', { userId: ada.id })
    await bo.post('/social/clubs', {
      name: 'Owls', bookId, chapterCount: 9, chaptersPerWeek: 3, visibility: 'private', memberIds: [ada.id],
      startsOn: today, today,
    })
    await server.db.insert(badgeLevels).values({ userId: ada.id, key: 'first_book', family: 'books' })
    const todaysMails = await runHourly('2025-03-05T10:05:00Z', '2025-03-05T23:00:00Z')
    // The run at 11:05 sends the friend request and then the club invitation. That makes two
    // mails, and news stops there to keep the last place for the reminder. The badge waits for the
    // next day, and the streak warning finds no place left.
    expect(todaysMails.filter(line => line.startsWith('ada'))).toEqual([
      'ada: You have a friend request', 'ada: News from your buddy reads and clubs', 'ada: Time for a few pages',
    ])
    expect(server.mails.find(mail => mail.subject.includes('clubs'))?.text).toContain('– Bo invites you to a club: Owls\n\nhttps://ruvo.test/buddy\n')
    expect(await runHourly('2025-03-06T07:00:00Z', '2025-03-06T09:00:00Z')).toContain('ada: You have a new badge')
  })

  it('tells members about the next book of their club', async () => {
    await befriend(server.db, ada, bo)
    const [first, next] = [await addWork(server.db, 'Emma'), await addWork(server.db, 'Persuasion')]
    const { id } = await bo.post<Created>('/social/clubs', {
      name: 'Owls', bookId: first, chapterCount: 9, chaptersPerWeek: 3, visibility: 'private', memberIds: [ada.id],
      startsOn: today, today,
    })
    // Joining settles the first invitation, so the mail is about the next book only.
    await ada.post(`/social/clubs/${id}/join?today=${today}`)
    await bo.post(`/social/clubs/${id}/books`, { bookId: next, chaptersPerWeek: 3, startsOn: today, today })
    await runHourly('2025-03-05T10:15:00Z', '2025-03-05T10:15:00Z')
    expect(server.mails[0]?.text).toContain('– Owls: the next book is Persuasion\n')
  })

  it('mails an invitation once, even if messages arrive in another shared read', async () => {
    await befriend(server.db, ada, bo)
    const id = await addBuddyRead(server.db, { workId: await addWork(server.db, 'Emma'), readers: [ada, bo] })
    const cy = await server.reader('cy')
    await befriend(server.db, ada, cy)
    const read = { bookId: await addWork(server.db, 'Persuasion'), startsOn: today, chapterCount: 9, today }
    await cy.post('/social/buddy-reads', { ...read, friendIds: [ada.id], chaptersPerWeek: 3, paceEnabled: true, lockChapters: true })
    const invitationMails = await runHourly('2025-03-05T10:15:00Z', '2025-03-05T10:15:00Z')
    await bo.post(`/social/reads/${id}/messages`, { topic: 0, body: 'Oh!' })
    // Ada opens the conversation before the evening, so a later mail could only repeat the
    // invitation.
    await ada.get(`/social/reads/${id}/messages?topic=0`)
    expect([invitationMails.length, await runHourly('2025-03-05T17:00:00Z', '2025-03-07T20:00:00Z')]).toEqual([1, []])
  })

  it('announces each recently published book by a followed author once', async () => {
    const addAuthorsWork = (title: string, firstPublished = 2025, outsideKey: string | null = `/works/${title}`) =>
      addWork(server.db, title, { firstPublished, outsideKey })
    await addAuthorsWork('Seen Before')
    setClock(`${today}T10:10:00Z`)
    const [author] = await server.db.select({ id: authors.id }).from(authors)
    await ada.put(`/authors/${author?.id}/follow`, { following: true, notify: true })
    setClock(`${today}T10:20:00Z`)
    await addAuthorsWork('New at Last', 2024)
    await addAuthorsWork('An Old One', 2023)
    await addAuthorsWork('Next Year', 2026)
    await addAuthorsWork('Cheap watches at watches.example', 2025, null)
    await addBook(server.db, ada, { workId: await addAuthorsWork('On My Shelf') })
    setClock(`${today}T10:29:00Z`)
    // At 10:31 the cutoff is 10:21, so this work from 10:29 is left out and the one from 10:20 is
    // included. The next mail looks back to ten minutes before 10:31, which catches 10:29 without
    // repeating 10:20.
    await addAuthorsWork('Just After')
    const runAndTakeLines = async (from: string, to: string) => {
      await runHourly(from, to)
      // `splice(0)` empties the list as it returns it, so the second call sees only its own mails.
      return server.mails.splice(0).map(mail => mail.text.match(/– .*/g))
    }
    expect(await runAndTakeLines(`${today}T10:31:00Z`, `${today}T10:31:00Z`)).toEqual([['– Mara Linden: New at Last']])
    expect(await runAndTakeLines('2025-03-06T10:31:00Z', '2025-03-07T12:00:00Z')).toEqual([['– Mara Linden: Just After']])
  })

  it('readers can unsubscribe with the link in a mail without signing in', async () => {
    await bo.post('/social/friends', { userId: ada.id })
    await runHourly('2025-03-05T10:15:00Z', '2025-03-05T10:15:00Z')
    const link = /<https:\/\/ruvo\.test\/api(.+)>/.exec(server.mails[0]?.headers?.['List-Unsubscribe'] ?? '')?.[1] ?? ''
    const page = await server.guest.send('GET', link)
    expect(await page.text()).toContain('Switch off these emails?')
    const isSwitchedOn = async () => (await ada.get<NotificationPrefs>('/me/notifications')).friendRequests
    // Opening the link only shows a question. The switch must stay on until a POST, since mail
    // programs may fetch links by themselves.
    expect(await isSwitchedOn()).toBe(true)
    // The token belongs to one kind of mail, so changing the kind in the link makes it invalid.
    const forged = link.replace('friendRequests', 'achievements')
    expect(await server.guest.errorCode('POST', forged)).toBe('invalid_token')
    const response = await server.request(link, { method: 'POST', body: 'List-Unsubscribe=One-Click' })
    expect([response.status, await isSwitchedOn()]).toEqual([204, false])
  })
})

test('mails are sent later if the mail service was down', async () => {
  await server.reader('ada', { settings: { reminderEnabled: true } })
  const { mail } = server.services
  const workingSend = mail.send
  mail.send = () => Promise.reject(new Error('connection refused'))
  setClock('2025-03-05T20:30:00Z')
  await expect(sendReminders(server.services)).rejects.toThrow()
  mail.send = workingSend
  // The failed attempt must not count as the day's reminder, or Ada would be passed over ten
  // minutes later.
  expect(await runHourly('2025-03-05T20:40:00Z', '2025-03-05T20:40:00Z')).toEqual(['ada: Time for a few pages'])
})

test.each(locales)('the texts have as many plural forms as needed in %s', async locale => {
  const { pluralize, textsIn } = await import('../mail/texts')
  const { messages } = textsIn(locale).buddyClub
  const counts = [1, 2, 5, 22]
  // Replacing the number leaves only the wording to compare: in English 2, 5 and 22 give the same
  // form and 1 another, so two forms. The counts are mixed because some languages, such as Polish,
  // use different forms for 2 and 5.
  const forms = new Set(counts.map(n => pluralize(messages, n, locale).replace(String(n), '#')))
  expect(forms.size).toBe(messages.length)
})

/*
 * Checks buddy reads from the invitation to the yearly summary by sending requests to a test
 * server and comparing what each reader gets back. Each test starts with three readers, of whom
 * ada is a friend of both others, and one book that the helpers turn into a shared read. Time has
 * two sources: `setClock` sets the server's moment, while `today` and `localDate` in a request
 * give the reader's day. Tests move the clock where the order of two events on one day matters.
 * Many expectations compare the views of two readers, because the same read looks different to
 * each.
 */
import { beforeEach, describe, expect, it, test } from 'vitest'
import type { Created } from '@contract/errors'
import type {
  ChatMessage, GroupRead, ReadShare, SocialOverview, StartedBuddyRead, UserBook, YearTogether,
} from '@contract/records'
import { addBook, addWork, befriend, setClock, useServer, type TestReader } from '../../testing'

const server = useServer()
let ada: TestReader, bo: TestReader, cy: TestReader
let bookId: string

beforeEach(async () => {
  setClock('2025-03-03T12:00:00Z')
  ada = await server.reader('ada')
  bo = await server.reader('bo')
  cy = await server.reader('cy')
  await befriend(server.db, ada, bo)
  await befriend(server.db, ada, cy)
  bookId = await addWork(server.db, 'The Quiet Harbour', { pages: 300 })
})

/**
 * With the 300 pages of the default book, a chapter is ten pages long, so page 95 lies in chapter
 * 9. Six chapters a week spread the 30 chapters over five weeks, and 8 March, the default day of
 * the loaders below, still falls in the first.
 */
const plan = {
  startsOn: '2025-03-03', chapterCount: 30, paceEnabled: true, lockChapters: true, chaptersPerWeek: 6, today: '2025-03-03',
}

/**
 * Ada is the one who starts the read, and the friends remain invited until they accept. The result
 * is the path of the read, which the tests extend with `/accept`, `/messages` and so on.
 */
async function startRead(...friends: TestReader[]) {
  const { id } = await ada.post<Created>('/social/buddy-reads', { ...plan, bookId, friendIds: friends.map(({ id }) => id) })
  return `/social/reads/${id}`
}

async function readTogether() {
  const path = await startRead(bo)
  await bo.post(`${path}/accept?today=2025-03-03`)
  return path
}

/**
 * Takes the first book of the library, so it suits readers who have just the shared book there.
 * The reader must have started or accepted the read before, as this is what adds the book.
 */
async function readToPage(reader: TestReader, page: number, localDate = '2025-03-03') {
  const [book] = await reader.get<UserBook[]>('/library')
  await reader.post(`/library/${book?.id}/progress`, { page, minutes: 10, localDate })
}

const finish = async (reader: TestReader, localDate: string) => {
  const [book] = await reader.get<UserBook[]>('/library')
  await reader.patch(`/library/${book?.id}`, { status: 'read', localDate })
}

const loadRead = (reader: TestReader, path: string, today = '2025-03-08') => reader.get<GroupRead>(`${path}?today=${today}`)
const loadOverview = (reader: TestReader) => reader.get<SocialOverview>('/social/overview?today=2025-03-08')

// Each case spoils one part of a valid request. The pace is checked even if it is switched off.
// The last two cases are about dates: a start before `today`, and a `today` five days ahead of the
// server's clock, which fails although the start matches it.
test.each<[object, string]>([
  [{ friendIds: [] }, 'invalid_friends'],
  [{ chapterCount: 0 }, 'invalid_chapters'],
  [{ chapterCount: 1001 }, 'invalid_chapters'],
  [{ chaptersPerWeek: 0, paceEnabled: false }, 'invalid_pace'],
  [{ startsOn: '2025-03-02' }, 'invalid_body'],
  [{ today: '2025-03-08', startsOn: '2025-03-08' }, 'invalid_body'],
])('rejects a buddy read with %o as %s', async (change, code) => {
  const body = { ...plan, bookId, friendIds: [bo.id], ...change }
  expect(await ada.errorCode('POST', '/social/buddy-reads', body)).toBe(code)
})

test('invites nobody to a buddy read if one of the invited people isn\'t a friend', async () => {
  const eve = await server.reader('eve')
  const body = { ...plan, bookId, friendIds: [bo.id, eve.id] }
  expect(await ada.errorCode('POST', '/social/buddy-reads', body)).toBe('not_friends')
  // Bo is a friend and could have been invited, so an empty list shows that the request is refused
  // as a whole and leaves nothing behind.
  expect((await loadOverview(bo)).invitations).toEqual([])
})

test('adds the book to the library when an invitation is accepted, and hides the shared read when it is declined', async () => {
  // Cy is named before bo, although bo's account was created first. The member list further down
  // must therefore follow the order of invitation, after ada, who has joined already.
  const path = await startRead(cy, bo)
  expect(await bo.get('/social/invitations/count')).toEqual({ count: 1 })
  expect((await loadOverview(bo)).invitations).toMatchObject([{
    kind: 'buddy', groupReadId: path.split('/').at(-1), clubId: null, startsOn: '2025-03-03',
    book: { id: bookId, myStatus: null }, from: { username: 'ada' },
  }])
  const invited = await loadRead(bo, path)
  expect(invited).toMatchObject({ myStatus: 'invited', conversations: [], topics: [], lockedFrom: null })
  expect(invited.members.map(({ person, status }) => [person.username, status]))
    .toEqual([['ada', 'joined'], ['cy', 'invited'], ['bo', 'invited']])
  // Even the general conversation, which is open to members at any chapter, is out of reach before
  // joining.
  expect(await bo.errorCode('GET', `${path}/messages?topic=0`)).toBe('not_found')

  // Accepting twice must succeed and have the effect of accepting once: the library expectation
  // below has a single element, so a second copy of the book would fail it.
  await bo.post(`${path}/accept?today=2025-03-03`)
  await bo.post(`${path}/accept?today=2025-03-03`)
  expect(await bo.get('/social/invitations/count')).toEqual({ count: 0 })
  expect(await bo.get('/library')).toMatchObject([{ status: 'reading', startedOn: '2025-03-03', book: { id: bookId } }])

  await cy.post(`${path}/decline`)
  await cy.post(`${path}/decline`)
  expect(await cy.errorCode('GET', `${path}?today=2025-03-03`)).toBe('not_found')
  // Declining is final for this invitation, so a later accept finds nothing.
  expect(await cy.errorCode('POST', `${path}/accept?today=2025-03-03`)).toBe('not_found')
})

test('adds the book as TBR if the buddy read starts later', async () => {
  await ada.post('/social/buddy-reads', { ...plan, bookId, friendIds: [bo.id], startsOn: '2025-03-10' })
  // The start is a week after `today`, so the copy has no start date yet. If the read starts on
  // the same day, the book is added as `reading`.
  expect(await ada.get('/library')).toMatchObject([{ status: 'tbr', startedOn: null }])
})

test('shows the progress of all members and the target of the week on the card', async () => {
  const path = await readTogether()
  await readToPage(ada, 95)
  await readToPage(bo, 45)
  const { card, myChapter, timeline, lockedFrom, lockedTo, topics } = await loadRead(ada, path)
  // Week 1 asks for six of 30 chapters, which is page 60 of 300 or a fraction of 0.2. Ada's page
  // 95 gives 9.5 chapters, rounded down to 9, and reaches the target. Bo's page 45 gives 4.5,
  // rounded down to 4, and doesn't.
  expect(card).toMatchObject({
    kind: 'buddy', clubId: null, week: 1, weeks: 5, targetChapter: 6, targetPage: 60, targetFraction: 0.2, finished: false,
    readers: [
      { me: true, chapter: 9, fraction: 95 / 300, reached: true },
      { me: false, person: { username: 'bo' }, chapter: 4, fraction: 0.15, reached: false },
    ],
    partners: [{ username: 'bo' }], stopped: [], weekFrom: null, daysLeft: null, averageChapter: null,
  })
  // Ada knows chapters 1 to 9, so the locked range runs from 10 to the last chapter. The 30 topics
  // are the chapters alone, without the general conversation.
  expect([myChapter, lockedFrom, lockedTo, topics.length]).toEqual([9, 10, 30, 30])
  expect(timeline.map(week => week.state)).toEqual(['current', 'future', 'future', 'future', 'future'])
  expect((await loadOverview(ada)).reads).toEqual([card])

  // Bo may change the plan although ada started the read. Three chapters a week make ten weeks,
  // and without a pace there are no targets and no timeline.
  await bo.patch(path, { paceEnabled: false, lockChapters: false, chaptersPerWeek: 3 })
  const free = await loadRead(ada, path)
  expect(free.card).toMatchObject({ targetChapter: null, targetPage: null, targetFraction: null, weeks: 10 })
  expect([free.timeline, free.lockedFrom, free.lockedTo]).toEqual([[], null, null])
  // No messages exist, so the list has the general conversation and the latest chapters that ada
  // has reached, as many as the plan has per week: 7, 8 and 9.
  expect(free.conversations.map(({ topic }) => topic)).toEqual([0, 7, 8, 9])
})

test('keeps the chapter of a book without a page count when a page follows a percentage', async () => {
  // The shared variable is replaced before the read starts, because `startRead` takes the book
  // from it.
  bookId = await addWork(server.db, 'The Long Listen', { pages: null })
  const path = await readTogether()
  const [book] = await ada.get<UserBook[]>('/library')
  // The first step sets 40 percent of 30 chapters, which is chapter 12. Page 200 can't be turned
  // into a share of the book without a page count, so the second step must fall back on the
  // percentage saved before it, not drop to chapter 0.
  for (const position of [{ percent: 40 }, { page: 200 }]) {
    await ada.post(`/library/${book?.id}/progress`, { ...position, minutes: 10, localDate: '2025-03-03' })
    expect(await loadRead(ada, path)).toMatchObject({ myChapter: 12 })
  }
})

test('lists a partner who leaves as stopped, and ends the read when the last member leaves', async () => {
  const path = await startRead(bo, cy)
  await bo.post(`${path}/accept?today=2025-03-03`)
  await bo.post(`${path}/decline`)
  expect(await bo.errorCode('GET', `${path}?today=2025-03-08`)).toBe('not_found')
  expect(await bo.get('/library')).toHaveLength(1)
  // Cy hasn't answered yet and is neither a partner nor stopped. The read isn't finished either,
  // because ada still takes part and hasn't finished the book.
  expect((await loadRead(ada, path)).card).toMatchObject({ partners: [], stopped: [{ username: 'bo' }], finished: false })
  await ada.post(`${path}/decline`)
  expect((await loadOverview(ada)).reads).toEqual([])
  // Cy never declined. The invitation lapses because ada was the last member who had joined, and
  // her leaving ended the read.
  expect(await cy.errorCode('GET', `${path}?today=2025-03-08`)).toBe('not_found')
})

describe('conversations of a shared read', () => {
  const sendMessage = (reader: TestReader, path: string, topic: number, body = 'Oh!') =>
    reader.post<ChatMessage>(`${path}/messages`, { topic, body })

  it('hides messages about a chapter until the reader has read it', async () => {
    const path = await readTogether()
    await readToPage(ada, 95)
    // Ada is at chapter 9 and may write about it, while bo is still at chapter 0. The spaces
    // around the text are there to show that messages are stored without them.
    await sendMessage(ada, path, 9, ' He lied! ')
    await sendMessage(ada, path, 0)
    const before = await loadRead(bo, path)
    // The topics start at chapter 1, so index 8 holds chapter 9. A locked topic reports no
    // messages at all, as even a count would tell bo that somebody has written there.
    expect(before.topics[8]).toMatchObject({ topic: 9, open: false, unread: 0, count: 0, last: null })
    expect(before.conversations.map(({ topic, unread }) => [topic, unread])).toEqual([[0, 1]])
    for (const call of ['GET', 'POST']) {
      const messagesPath = call === 'GET' ? `${path}/messages?topic=9` : `${path}/messages`
      expect(await bo.errorCode(call, messagesPath, call === 'GET' ? undefined : { topic: 9, body: 'x' })).toBe('topic_locked')
    }
    await readToPage(bo, 90)
    const after = await loadRead(bo, path)
    // Page 90 is the end of chapter 9, which opens ada's message. The plan has six chapters a
    // week, but five is the limit for the latest topics, so the list starts at chapter 5, not 4.
    expect(after.conversations.map(({ topic, unread }) => [topic, unread]))
      .toEqual([[0, 1], [5, 0], [6, 0], [7, 0], [8, 0], [9, 1]])
    expect(after.topics[8]?.last).toMatchObject({ mine: false, author: { username: 'ada' }, body: 'He lied!' })
  })

  // Ada is at chapter 0 here. The first two cases use the general conversation, which is open to
  // her, so that the text alone is at fault. Chapter 31 is beyond the plan, while chapter 30
  // exists but is still locked.
  it.each([
    ['an empty message', 0, '  ', 'invalid_message'],
    ['a message of 2,001 characters', 0, 'x'.repeat(2001), 'invalid_message'],
    ['a message about a chapter that doesn\'t exist', 31, 'x', 'invalid_topic'],
    ['a message about an unread chapter', 30, 'x', 'topic_locked'],
  ])('rejects %s in a conversation', async (_, topic, body, code) => {
    expect(await ada.errorCode('POST', `${await readTogether()}/messages`, { topic, body })).toBe(code)
  })

  it('stores a message once if it is sent again', async () => {
    const path = await readTogether()
    // The sender chooses the id, which lets a client repeat a request after a lost response
    // without posting twice.
    const id = '0b7c3f7e-9a41-4a56-b57d-d48e98af84df'
    const sent = await ada.post<ChatMessage>(`${path}/messages`, { id, topic: 0, body: 'Hello' })
    expect(await ada.post(`${path}/messages`, { id, topic: 0, body: 'Hello' })).toEqual(sent)
    // An id that belongs to ada's message gives bo neither that message nor a way to replace it,
    // and the stored text stays as it was.
    expect(await bo.errorCode('POST', `${path}/messages`, { id, topic: 0, body: 'Mine' })).toBe('not_found')
    expect(await bo.get(`${path}/messages?topic=0`)).toMatchObject([{ id, body: 'Hello' }])
  })

  it('returns messages in the order in which they were stored, and marks them as seen unless an older page is loaded', async () => {
    const path = await readTogether()
    const sent: string[] = []
    for (let number = 0; number < 102; number++) {
      // Turn the clock back each time, because messages must keep the order in which they were stored.
      setClock(new Date(Date.parse('2025-03-04T12:00:00Z') - number * 1000))
      sent.push((await sendMessage(ada, path, 0, `${number}`)).id)
    }
    const page = async (query = '') => (await bo.get<ChatMessage[]>(`${path}/messages?topic=0${query}`)).map(({ id }) => id)
    const unread = async () => (await loadRead(bo, path)).conversations[0]?.unread
    // Two messages precede the third one. Loading them must not mark anything as seen, since the
    // reader may not have got to the newer ones, so all 102 remain unread.
    expect(await page(`&before=${sent[2]}`)).toEqual(sent.slice(0, 2))
    expect(await unread()).toBe(102)
    // Seeing the message at index 99 leaves those at 100 and 101 unread. The second call names a
    // much older message and must not move the mark back, or the count would rise to 96.
    await bo.post(`${path}/seen`, { topic: 0, messageId: sent[99] })
    await bo.post(`${path}/seen`, { topic: 0, messageId: sent[5] })
    expect(await unread()).toBe(2)
    // Asking for what follows a message returns all 101 later ones, more than the 100 of a plain
    // page, and marks them as seen.
    expect(await page(`&after=${sent[0]}`)).toEqual(sent.slice(1))
    expect(await unread()).toBe(0)
    // Without a position, the page holds the newest 100 of the 102 messages, oldest first.
    expect(await page()).toEqual(sent.slice(2))
  })
})

test('summarises a shared read that both members have finished, even if one has started a reread', async () => {
  const path = await readTogether()
  await bo.post(`${path}/messages`, { topic: 0, body: 'Started!' })
  expect(await ada.errorCode('GET', `${path}/share`)).toBe('not_finished')
  await finish(bo, '2025-03-03')
  // Bo finishes on 3 March and ada on 9 March. The read counts as finished on the later day, and
  // both ends are included in its length, which gives the seven days expected below.
  setClock('2025-03-09T12:00:00Z')
  await finish(ada, '2025-03-09')
  const [userBook] = await ada.get<UserBook[]>('/library')
  await ada.put(`/library/${userBook?.id}/review`, {
    rating: 4, text: 'Salt in every line.', spoiler: false, moods: [], pace: null, drivenBy: null, visibility: 'friends',
    warnings: [],
  })
  // The reread takes ada's copy out of the finished state. The read must keep her finish all the
  // same, along with her rating and quote.
  await ada.post(`/library/${userBook?.id}/reread`)

  expect((await loadOverview(bo)).finished).toMatchObject([{ finished: true, partners: [{ username: 'ada' }] }])
  expect(await bo.get<ReadShare>(`${path}/share`)).toMatchObject({
    readers: [{ me: true, rating: null, quote: null }, { me: false, rating: 4, quote: 'Salt in every line.' }],
    days: 7, chapters: 30, messages: 1, finishedOn: '2025-03-09', year: 2025,
  })
  // The pages of the book count once, not once for each reader. The five weeks of the longest read
  // come from its plan, although it took the two just seven days.
  expect(await bo.get<YearTogether>(`/social/together/${ada.id}?year=2025`)).toMatchObject({
    books: 1, pages: 300, buddyReads: 1, readAlongs: 0, messages: 1, covers: [{ id: bookId }], favourite: null,
    longest: { weeks: 5 }, latestReadId: path.split('/').at(-1),
  })
  expect(await bo.get(`/social/together/${ada.id}?year=2024`)).toMatchObject({ books: 0, latestReadId: null, longest: null })
  // Ada's reread is listed as current reading, but it has no link to the finished read and
  // therefore no chapter.
  expect(await bo.get('/social/users/ada?today=2025-03-09')).toMatchObject({
    togetherCount: 1, together: [{ id: bookId }], reading: [{ book: { id: bookId }, groupReadId: null, chapter: null }],
  })
})

test('shortens the quote of a long review to 300 characters without cutting an emoji in two', async () => {
  const path = await readTogether()
  for (const reader of [ada, bo]) await finish(reader, '2025-03-03')
  const [userBook] = await ada.get<UserBook[]>('/library')
  const start = 'x'.repeat(298)
  const quoteOf = async (text: string) => {
    await ada.put(`/library/${userBook?.id}/review`, {
      rating: null, text, spoiler: false, moods: [], pace: null, drivenBy: null, visibility: 'friends', warnings: [],
    })
    return (await ada.get<ReadShare>(`${path}/share`)).readers[0]?.quote
  }
  // Each of these emoji takes two units in a JavaScript string, so `length` would be 302. Counted
  // as whole code points, the text has exactly 300 and stays uncut.
  expect(await quoteOf(`${start}📚📚`)).toBe(`${start}📚📚`)
  // The astronaut is one visible character made of three code points. After 298 letters it would
  // end at 301, so it is dropped whole and the ellipsis follows the letters directly.
  expect(await quoteOf(`${start}👩‍🚀 in space`)).toBe(`${start}…`)
})

test('counts a book once in each year in which both readers finished it together', async () => {
  setClock('2025-12-28T12:00:00Z')
  const [dora, emil] = [await server.reader('dora'), await server.reader('emil')]
  await befriend(server.db, dora, emil)
  // Replaces the outer helper within this test, because the read belongs to dora and emil and
  // starts on a day in December.
  const readTogether = async (today: string) => {
    setClock(`${today}T12:00:00Z`)
    const body = { ...plan, startsOn: today, today, bookId, friendIds: [emil.id] }
    const { id } = await dora.post<Created>('/social/buddy-reads', body)
    await emil.post(`/social/reads/${id}/accept?today=${today}`)
  }
  await readTogether('2025-12-28')
  for (const reader of [dora, emil]) {
    await finish(reader, '2025-12-28')
    const [book] = await reader.get<UserBook[]>('/library')
    // Starting a reread gives both a reading that is open again, so the second read of the same
    // book has something to finish.
    await reader.post(`/library/${book?.id}/reread`)
  }
  await readTogether('2025-12-31')
  await finish(emil, '2025-12-31')
  // Emil finishes in 2025, but the second read is complete only with dora's finish on 1 January.
  // It counts for 2026, and 2025 keeps just the first read.
  await finish(dora, '2026-01-01')
  const years = [2025, 2026].map(year => emil.get<YearTogether>(`/social/together/${dora.id}?year=${year}`))
  expect((await Promise.all(years)).map(({ books }) => books)).toEqual([1, 1])
})

test('leaves hidden books, ratings and reviews out of summaries to share', async () => {
  const path = await readTogether()
  await finish(bo, '2025-03-03')
  await finish(ada, '2025-03-03')
  const [userBook] = await bo.get<UserBook[]>('/library')
  await bo.put(`/library/${userBook?.id}/review`, {
    rating: 4, text: 'For me alone.', spoiler: false, moods: [], pace: null, drivenBy: null, visibility: 'private', warnings: [],
  })
  // Bo still sees the own rating in the summary, but not the private text, because the summary is
  // meant to be passed on. Ada gets neither of the two.
  expect(await bo.get<ReadShare>(`${path}/share`)).toMatchObject({ shareable: true, readers: [{ rating: 4, quote: null }, {}] })
  expect(await ada.get<ReadShare>(`${path}/share`)).toMatchObject({ readers: [{}, { rating: null, quote: null }] })

  // Making the whole book private goes further than a private review: bo's summary can't be shared
  // any more, and ada's lists her alone.
  await bo.put(`/library/${userBook?.id}/private`, { private: true })
  expect(await bo.get<ReadShare>(`${path}/share`)).toMatchObject({ shareable: false })
  const partners = await ada.get<ReadShare>(`${path}/share`)
  expect(partners).toMatchObject({ shareable: true, readers: [{ me: true }] })
  expect(partners.readers, 'the partner\'s summary hides the private reading, too').toHaveLength(1)
  for (const [reader, partner] of [[bo, ada], [ada, bo]] as const) {
    // The number of books stays at 1 for both, as it doesn't reveal a title. Whatever would point
    // to the hidden book is left out, from the cover to the id of the latest read.
    expect(await reader.get<YearTogether>(`/social/together/${partner.id}?year=2025`)).toMatchObject({
      books: 1, covers: [], favourite: null, longest: null, latestReadId: null,
    })
  }
})

test('ignores a reading finished before the invitation, but opens all conversations to its reader', async () => {
  const id = await addBook(server.db, bo, { workId: bookId, finishedOn: '2020-05-05' })
  const path = await readTogether()
  await readToPage(ada, 95)
  await ada.post(`${path}/messages`, { topic: 9, body: 'He lied!' })
  // The reading of 2020 doesn't count as progress, so bo is at chapter 0, but somebody who has
  // finished the book once knows all its chapters. Nothing is locked, and chapter 9 is listed
  // because it has a message, not because bo has reached it.
  expect(await loadRead(bo, path)).toMatchObject({
    card: { readers: [{ me: true, chapter: 0, finished: false }, {}] }, lockedFrom: null, lockedTo: null,
    conversations: [{ topic: 0 }, { topic: 9, unread: 1 }],
  })
  expect(await bo.get(`${path}/messages?topic=9`)).toHaveLength(1)
  await bo.post(`/library/${id}/reread`)
  await readToPage(bo, 30)
  // The reread now sets the chapter, 3 for page 30, and must not lock what the earlier finish
  // opened.
  expect(await loadRead(bo, path)).toMatchObject({ myChapter: 3, lockedFrom: null })
})

describe('a member who finishes the book between the invitation and joining', () => {
  // Everything happens on one day, so the time decides: the invitation is at 12:00, the finish at
  // 13:00 and the joining at 14:00. The finish thus comes after the invitation, but before the
  // joining.
  const joinLate = async () => {
    const { id } = await bo.post<UserBook>('/library', { bookId, status: 'reading', localDate: '2025-03-03' })
    const path = await startRead(bo)
    setClock('2025-03-03T13:00:00Z')
    await finish(bo, '2025-03-03')
    setClock('2025-03-03T14:00:00Z')
    await bo.post(`${path}/accept?today=2025-03-03`)
    return { path, id }
  }

  it('shows a shared read as finished even if a member starts a reread after all have finished', async () => {
    const { path, id } = await joinLate()
    await finish(ada, '2025-03-03')
    expect((await loadRead(ada, path)).card.finished).toBe(true)
    // Ada has finished as well by now, so the reread comes too late to reopen the read. In the
    // next test she is still reading, and the same step puts bo back to the progress of the
    // reread.
    await bo.post(`/library/${id}/reread`)
    expect((await loadRead(ada, path)).card).toMatchObject({ finished: true, partners: [{ username: 'bo' }] })
  })

  it('shows the progress of a member\'s reread while others are still reading the book', async () => {
    const { path, id } = await joinLate()
    await bo.post(`/library/${id}/reread`)
    await readToPage(bo, 30)
    expect((await loadRead(bo, path)).card.readers[0]).toMatchObject({ me: true, chapter: 3, finished: false })
  })
})

test('lists a finished shared read for two weeks, and for as long as it has unread messages', async () => {
  const path = await readTogether()
  setClock('2025-03-05T12:00:00Z')
  await finish(ada, '2025-03-04')
  await finish(bo, '2025-03-05')
  // This second read serves as a comparison that stays listed throughout, even before its start.
  // Bo never accepts it, so it is missing from bo's lists below.
  const runningRead = await ada.post<Created>('/social/buddy-reads', {
    ...plan, bookId: await addWork(server.db, 'The Tide'), friendIds: [bo.id], startsOn: '2025-03-20', today: '2025-03-05',
  })
  const visibleReads = async (reader: TestReader, today: string) =>
    (await reader.get<SocialOverview>(`/social/overview?today=${today}`)).reads.map(({ id }) => `/social/reads/${id}`)
  const runningReads = [`/social/reads/${runningRead.id}`]
  // The last finish was on 5 March. The read is still listed 13 days later, on 18 March, and is
  // gone after 14 days.
  expect([await visibleReads(ada, '2025-03-18'), await visibleReads(ada, '2025-03-19')]).toEqual([[...runningReads, path], runningReads])

  setClock('2025-04-01T12:00:00Z')
  await bo.post(`${path}/messages`, { topic: 30, body: 'That ending!' })
  // Bo wrote the only message and has nothing unread, so 14 days after it the read is gone for bo.
  // For ada the message is unread, which keeps the read listed even in June, until she opens the
  // conversation.
  expect([await visibleReads(ada, '2025-04-14'), await visibleReads(bo, '2025-04-15')]).toEqual([[...runningReads, path], []])
  expect(await visibleReads(ada, '2025-06-01')).toEqual([...runningReads, path])
  await ada.get(`${path}/messages?topic=30`)
  expect(await visibleReads(ada, '2025-06-01')).toEqual(runningReads)
})

test('keeps a shared read finished after a member leaves it or deletes the book, unless the member undoes the finish', async () => {
  const path = await readTogether()
  await finish(ada, '2025-03-03')
  await finish(bo, '2025-03-03')
  const [userBook] = await bo.get<UserBook[]>('/library')
  await bo.post(`${path}/decline`)
  // A member who leaves after finishing remains a partner and isn't listed as stopped, unlike one
  // who leaves midway.
  const finishedByBoth = { card: { finished: true, stopped: [], partners: [{ username: 'bo' }] } }
  expect(await loadRead(ada, path)).toMatchObject(finishedByBoth)
  expect((await loadOverview(ada)).finished).toHaveLength(1)
  expect(await bo.get(`/social/together/${ada.id}?year=2025`)).toMatchObject({ books: 1 })
  // The summary stays available to bo after leaving, although the page of the read is closed to
  // those who have left.
  expect(await bo.get(`${path}/share`)).toMatchObject({ readers: [{ me: true }, { me: false }] })

  await bo.patch(`/library/${userBook?.id}`, { status: 'reading', localDate: '2025-03-03' })
  // Without the finish, bo is just somebody who left. The read remains finished, because ada is
  // now the only participant and has finished.
  expect(await loadRead(ada, path)).toMatchObject({ card: { finished: true, stopped: [{ username: 'bo' }], partners: [] } })
  await bo.patch(`/library/${userBook?.id}`, { status: 'read', localDate: '2025-03-03' })
  expect(await loadRead(ada, path), 'the finish counts again after it is entered again').toMatchObject(finishedByBoth)

  const [removed] = await ada.get<UserBook[]>('/library')
  await ada.delete(`/library/${removed?.id}`)
  // No reading is left to take the progress from, so the preserved finish date alone must yield
  // all 30 chapters.
  expect((await loadRead(ada, path)).card.readers).toMatchObject([{ me: true, finished: true, chapter: 30 }, {}])
})

test('a shared read can finish without members who gave up the book, unless they resume it', async () => {
  const path = await readTogether()
  await readToPage(bo, 45)
  const [userBook] = await bo.get<UserBook[]>('/library')
  const changeStatus = (status: string) => bo.patch(`/library/${userBook?.id}`, { status, localDate: '2025-03-03' })
  // Giving up counts against a member only if it happens later than joining. At the same moment as
  // the accept, it would be ignored.
  setClock('2025-03-03T13:00:00Z')
  await changeStatus('dnf')
  expect((await loadRead(ada, path)).card).toMatchObject({ stopped: [{ username: 'bo' }], partners: [] })
  // For bo the read disappears from the overview, but its page still opens, and the stopped list
  // there doesn't name the viewer.
  expect([(await loadOverview(bo)).reads, (await loadRead(bo, path)).card.stopped]).toEqual([[], []])
  await finish(ada, '2025-03-03')
  expect((await loadRead(ada, path)).card.finished).toBe(true)
  await changeStatus('reading')
  // By resuming, bo becomes a participant again who hasn't finished, so the read that was finished
  // a moment ago is open once more.
  expect((await loadRead(ada, path)).card).toMatchObject({ stopped: [], partners: [{ username: 'bo' }], finished: false })
  expect((await loadOverview(bo)).reads).toHaveLength(1)
})

test('counts members as readers if they gave up the book before joining', async () => {
  const { id } = await bo.post<UserBook>('/library', { bookId, status: 'reading', localDate: '2025-03-03' })
  await bo.patch(`/library/${id}`, { status: 'dnf', localDate: '2025-03-03' })
  setClock('2025-03-03T13:00:00Z')
  const path = await readTogether()
  setClock('2025-03-03T14:00:00Z')
  // Editing the format touches the given-up copy after bo has joined. It must not pass for giving
  // up again, so the time of giving up has to stay at 12:00, before the joining at 13:00.
  await bo.patch(`/library/${id}`, { format: 'ebook', localDate: '2025-03-03' })
  expect((await loadRead(ada, path)).card).toMatchObject({ stopped: [], partners: [{ username: 'bo' }] })
})

test('starts a buddy read once if the request is repeated', async () => {
  const body = { ...plan, bookId, friendIds: [bo.id, cy.id] }
  // Both requests are sent at once, so neither can rely on finding the other's result already
  // stored. One invitation for bo proves that a single read was created.
  const [first, second] = await Promise.all([1, 2].map(() => ada.post<Created>('/social/buddy-reads', body)))
  expect(second).toEqual(first)
  expect(await bo.get('/social/invitations/count')).toEqual({ count: 1 })
  // A different group of friends makes it a different read, even with the same book and plan.
  expect(await ada.post('/social/buddy-reads', { ...body, friendIds: [cy.id] })).not.toEqual(first)
})

test('corrects a buddy read if its owner starts it again, unless this would hide messages about chapters', async () => {
  const path = await readTogether()
  await readToPage(bo, 100)
  const start = async (reader: TestReader, friend: TestReader, change: object) => {
    const body = { ...plan, bookId, friendIds: [friend.id], ...change }
    return `/social/reads/${(await reader.post<Created>('/social/buddy-reads', body)).id}`
  }
  expect(await start(ada, bo, { chapterCount: 12, chaptersPerWeek: 4 })).toBe(path)
  expect(await start(bo, ada, { chapterCount: 20 }), 'a friend joins without changing the plan').toBe(path)
  // Page 100 is a third of the book, so bo is at chapter 4 of 12. Four chapters a week make three
  // weeks. Had bo's own request changed the plan to 20 chapters, the chapter would be 6.
  expect(await loadRead(bo, path)).toMatchObject({ myChapter: 4, card: { weeks: 3, targetChapter: 4 } })

  await bo.post(`${path}/messages`, { topic: 4, body: 'Oh!' })
  // A new pace keeps all 12 chapters and so applies to the same read. With three chapters, the
  // message about chapter 4 would have no place, so a new read is started instead.
  expect(await start(ada, bo, { chapterCount: 12, chaptersPerWeek: 6 })).toBe(path)
  expect(await start(ada, bo, { chapterCount: 3 })).not.toBe(path)
  expect(await start(ada, bo, { chapterCount: 12 }), 'the read with this number of chapters').toBe(path)
  expect(await bo.get(`${path}/messages?topic=4`)).toHaveLength(1)
})

describe('starting a buddy read that a friend has already started', () => {
  const start = (reader: TestReader, friends: TestReader[], startsOn = '2025-03-03') =>
    reader.post<StartedBuddyRead>('/social/buddy-reads', { ...plan, bookId, startsOn, friendIds: friends.map(({ id }) => id) })

  it('joins the friend\'s read if both press the button at the same time', async () => {
    // The start days differ on purpose, since the two requests must lead to one read even if the
    // plans aren't equal.
    const startBoth = () => Promise.all([start(ada, [bo], '2025-03-17'), start(bo, [ada], '2025-03-10')])
    const [first, second] = await startBoth()
    expect(second.id).toBe(first.id)
    // Either request may come first, so the test can't name the winner. It requires that exactly
    // one of the two is told that a friend started the read.
    expect(second.startedByFriend).toBe(!first.startedByFriend)
    for (const reader of [ada, bo]) {
      expect(await loadOverview(reader)).toMatchObject({ invitations: [], reads: [{ id: first.id }] })
    }
    expect(await startBoth(), 'repeated requests have the same responses').toEqual([first, second])
  })

  it('joins the friend\'s read only if the members are the same', async () => {
    // Cy names bo as a friend below, which would be refused without this friendship.
    await befriend(server.db, bo, cy)
    const { id } = await start(ada, [bo, cy])
    await bo.post(`/social/reads/${id}/accept?today=2025-03-03`)
    // Ada's read has three members, and a read for cy and ada alone is a different one. The last
    // request names the same three in another order and joins it, although cy had never accepted
    // the invitation.
    expect((await start(cy, [ada])).id).not.toBe(id)
    expect(await start(cy, [bo, ada])).toEqual({ id, startedByFriend: true })
  })

  // Each case leaves the first read without an active group of both readers, so bo's request must
  // not lead back to it.
  it.each<[string, (path: string) => Promise<unknown>]>([
    ['all members have finished the first one', () => Promise.all([ada, bo].map(reader => finish(reader, '2025-03-03')))],
    ['a member of the first one has given up the book', async () => {
      const [book] = await ada.get<UserBook[]>('/library')
      // The clock moves on for the same reason as in the tests above: giving up has to be later
      // than joining.
      setClock('2025-03-03T13:00:00Z')
      await ada.patch(`/library/${book?.id}`, { status: 'dnf', localDate: '2025-03-03' })
    }],
    ['a member has left the first one', path => ada.post(`${path}/decline`)],
  ])('starts another read if %s', async (_, stopReading) => {
    const path = await readTogether()
    await stopReading(path)
    expect(await start(bo, [ada])).toMatchObject({ startedByFriend: false })
  })
})

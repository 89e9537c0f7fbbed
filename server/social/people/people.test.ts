/*
 * Tests the social features through the server's routes: friendship, search, contact matching,
 * profiles, recommendations and blocks. Three readers are created before each test, and the clock
 * is set to noon UTC on the day in `today`, so timestamps and streaks are predictable. Some
 * fixtures go straight into the database through helpers such as `addBook` and `befriend`, while
 * the behaviour under test goes through requests made as a particular reader. Many tests look at
 * the same state as two or three readers, because what each of them may see is the point.
 */
import { createHash } from 'node:crypto'
import { beforeEach, expect, test } from 'vitest'
import type { Created } from '@contract/errors'
import type { FindFriends, Friend, GroupRead, PersonMatch, PersonProfile, SocialOverview, UserBook } from '@contract/records'
import { addBook, addWork, befriend, setClock, useServer, type TestReader } from '../../testing'

const server = useServer()
let ada: TestReader, bo: TestReader, cy: TestReader
const today = '2025-03-05'

beforeEach(async () => {
  setClock(`${today}T12:00:00Z`)
  ada = await server.reader('ada')
  // Only bo is made discoverable by contacts, and the contact test relies on that.
  bo = await server.reader('bo', { settings: { discoverableByContacts: true } })
  cy = await server.reader('cy')
})

const loadProfile = (reader: TestReader, username: string) =>
  reader.get<PersonProfile>(`/social/users/${username}?today=${today}`)
const loadOverview = (reader: TestReader) => reader.get<SocialOverview>(`/social/overview?today=${today}`)

test('makes two readers friends if one accepts a request or both send one', async () => {
  expect(await ada.post('/social/friends', { userId: bo.id })).toEqual({ relation: 'requestSent' })
  // Repeating the request gives the same answer, and the next line shows that bo still has just
  // one.
  expect(await ada.post('/social/friends', { userId: bo.id })).toEqual({ relation: 'requestSent' })
  expect((await loadOverview(bo)).requests).toBe(1)
  expect((await bo.get<FindFriends>('/social/find')).requests).toMatchObject([{ person: { username: 'ada' } }])
  // As the sender, ada can't accept her own request.
  expect(await ada.errorCode('POST', `/social/friends/${bo.id}/accept`)).toBe('not_found')
  await bo.post(`/social/friends/${ada.id}/accept`)
  // A second acceptance has to succeed quietly, as after a double tap.
  await bo.post(`/social/friends/${ada.id}/accept`)
  // The name is given in capitals to show that profiles are found regardless of case.
  expect(await loadProfile(ada, 'BO')).toMatchObject({ relation: 'friend', friendsSince: '2025-03-05T12:00:00.000Z' })

  await cy.post('/social/friends', { userId: ada.id })
  // Here cy has already asked, so ada's own request completes the friendship without a separate
  // acceptance.
  expect(await ada.post('/social/friends', { userId: cy.id })).toEqual({ relation: 'friend' })
  expect((await ada.get<Friend[]>('/social/friends')).map(({ person }) => person.username)).toEqual(['bo', 'cy'])
  await ada.delete(`/social/friends/${bo.id}`)
  expect(await loadProfile(bo, 'ada')).toMatchObject({ relation: 'none', friendsSince: null })
  expect(await ada.errorCode('POST', '/social/friends', { userId: ada.id })).toBe('self_friend')
})

// Each row holds a query and the usernames expected in order. The second shows that a leading @
// and capitals make no difference. The last two show that "_" and "%" are plain characters: "_"
// finds only the name that contains it, and "%" finds nobody.
test.each([
  ['an', ['an', 'anna', 'joan', 'zed']],
  ['@AN', ['an', 'anna', 'joan', 'zed']],
  ['_', ['b_c']],
  ['%', []],
])('a search for %s returns %o, with the best match first', async (q, expected) => {
  for (const name of ['joan', 'anna', 'an', 'b_c']) await server.reader(name)
  const zed = await server.reader('zed')
  // Her username doesn't contain "an", so she can match only through her display name and comes
  // last.
  await zed.patch('/me', { displayName: 'Zed Anders' })
  const people = await ada.get<PersonMatch[]>(`/social/people?q=${encodeURIComponent(q)}`)
  expect(people.map(({ person }) => person.username)).toEqual(expected)
})

test('matches contacts only while they allow others to find them', async () => {
  const workId = await addWork(server.db, 'Emma')
  await addBook(server.db, ada, { workId })
  await addBook(server.db, bo, { workId, status: 'reading' })
  // The two aren't friends, so bo's shelves must be open to everyone before ada can see the title
  // and the shared book.
  await bo.patch('/me/privacy', { shelvesVisibility: 'everyone' })
  const sha256 = (text: string) => createHash('sha256').update(text).digest('hex')
  // Of these four only bo counts: cy isn't discoverable, ada is the one asking, and the last
  // address has no account.
  const hashes = ['bo@example.org', 'cy@example.org', 'ada@example.org', 'nobody@example.org'].map(sha256)
  expect(await ada.post('/social/contacts', { hashes })).toEqual({ matched: 1 })
  expect((await ada.get<FindFriends>('/social/find')).contacts)
    .toMatchObject([{ person: { username: 'bo' }, relation: 'none', reading: 'Emma', sharedBooks: 1 }])
  // The stored match isn't deleted by this test, yet bo disappears, because the page checks the
  // setting again on loading.
  await bo.patch('/me/privacy', { discoverableByContacts: false })
  expect((await ada.get<FindFriends>('/social/find')).contacts).toEqual([])
  // All 2001 hashes are equal, so the limit applies to the length of the list and not to the
  // number of distinct hashes.
  expect(await ada.errorCode('POST', '/social/contacts', { hashes: Array(2001).fill(sha256('x')) })).toBe('too_many')
})

test('limits a profile to what its owner lets each reader see', async () => {
  await befriend(server.db, ada, bo)
  const workId = await addWork(server.db, 'Done')
  await addBook(server.db, ada, { workId, finishedOn: '2025-02-02' })
  await addBook(server.db, ada, { workId, rereadIndex: 1, status: 'tbr' })
  await addBook(server.db, ada, { title: 'Secret', finishedOn: '2025-02-03', private: true })
  await addBook(server.db, ada, { title: 'Now', status: 'reading', percent: 40 })
  // Ada finished "Done" and the private "Secret" this year, which makes 2. The reread of "Done" is
  // still to be read and adds nothing. Her friend bo gets 1 below, since the private book is left
  // out for him.
  expect(await loadProfile(ada, 'ada')).toMatchObject({ relation: 'self', booksThisYear: 2, streak: 0 })
  expect(await loadProfile(bo, 'ada')).toMatchObject({
    booksThisYear: 1, streak: 0, reading: [{ book: { title: 'Now', myStatus: null }, percent: 40, groupReadId: null }],
  })
  // A stranger gets null and not 0, so hidden figures can't be mistaken for empty ones.
  expect(await loadProfile(cy, 'ada')).toMatchObject({ booksThisYear: null, streak: null, reading: null })
  expect((await loadOverview(bo)).friendsReading).toMatchObject([{ person: { username: 'ada' }, book: { title: 'Now' } }])
  // Being visible to friends isn't enough for the shared picture, which is empty until the shelves
  // are opened to everyone.
  expect(await ada.get('/me/share')).toEqual({ books: 0, pages: 0, covers: [] })
  await ada.patch('/me/privacy', { shelvesVisibility: 'everyone', progressVisibility: 'private' })
  // The two settings work separately: cy now sees the count and the current book, but neither the
  // streak nor the percentage.
  expect(await loadProfile(cy, 'ada')).toMatchObject({ booksThisYear: 1, streak: null, reading: [{ percent: null }] })
  expect(await ada.get('/me/share')).toMatchObject({ books: 1, covers: [{ title: 'Done' }] })
})

test('calculates the streak on a profile in the time zone of its owner, not of the viewer', async () => {
  await befriend(server.db, ada, bo)
  const userBookId = await addBook(server.db, ada, { status: 'reading' })
  // Ada reads on the day before the clock's date, and bo then asks with a date one day after it.
  // Measured by bo's date the last reading day would be two days back, but by the clock's date it
  // was yesterday, so the streak is still 1.
  await ada.post(`/library/${userBookId}/progress`, { page: 20, minutes: 60, localDate: '2025-03-04' })
  expect(await bo.get('/social/users/ada?today=2025-03-06')).toMatchObject({ streak: 1 })
})

test('replaces an open recommendation of the same book, and hides dismissed ones', async () => {
  const bookId = await addWork(server.db, 'Emma')
  const recommendation = { bookId, to: [bo.id], message: ' Read this ', suggestBuddy: false }
  expect(await ada.errorCode('POST', '/social/recommendations', recommendation)).toBe('not_friends')
  await befriend(server.db, ada, bo)
  await ada.post('/social/recommendations', recommendation)
  // The second recommendation differs only in `suggestBuddy`, so the single entry found below must
  // be the newer one.
  await ada.post('/social/recommendations', { ...recommendation, suggestBuddy: true })
  const [open, ...others] = (await loadOverview(bo)).recommendations
  expect(open).toMatchObject({ from: { username: 'ada' }, message: 'Read this', suggestBuddy: true, book: { id: bookId } })
  expect(others).toEqual([])
  // Only the receiver may dismiss it. The sender gets `not_found`.
  expect(await ada.errorCode('POST', `/social/recommendations/${open?.id}/dismiss`)).toBe('not_found')
  await bo.post(`/social/recommendations/${open?.id}/dismiss`)
  await bo.post(`/social/recommendations/${open?.id}/dismiss`)
  expect((await loadOverview(bo)).recommendations).toEqual([])
  for (const [change, code] of [
    [{ to: [] }, 'invalid_recipients'], [{ message: 'x'.repeat(501) }, 'too_long'],
  ] as const) expect(await ada.errorCode('POST', '/social/recommendations', { ...recommendation, ...change })).toBe(code)
})

test.each(['receiver', 'sender'])('hides a recommendation once its %s joins the other in reading the book', async joining => {
  await befriend(server.db, ada, bo)
  // The starter is a member from the beginning, so the friend who accepts later is the one who
  // joins, be it the receiver or the sender.
  const [starter, friend] = joining === 'receiver' ? [ada, bo] : [bo, ada]
  const bookId = await addWork(server.db, 'Emma')
  const recommend = () => ada.post('/social/recommendations', { bookId, to: [bo.id], message: '', suggestBuddy: true })
  const isShown = async () => (await loadOverview(bo)).recommendations.length > 0
  const { id } = await starter.post<Created>('/social/buddy-reads', {
    bookId, friendIds: [friend.id], startsOn: today, today,
    chapterCount: 9, paceEnabled: true, lockChapters: false, chaptersPerWeek: 3,
  })
  // The clock moves on so that the recommendation falls between the start of the read at 12:00 and
  // the friend's acceptance at 13:00.
  setClock(`${today}T12:30:00Z`)
  await recommend()
  setClock(`${today}T13:00:00Z`)
  expect(await isShown(), 'one of them is only invited').toBe(true)
  await friend.post(`/social/reads/${id}/accept?today=${today}`)
  expect(await isShown()).toBe(false)

  const [book] = await ada.get<UserBook[]>('/library')
  await ada.patch(`/library/${book?.id}`, { status: 'read', localDate: today })
  // Ada leaves the read after finishing the book, and this must not bring the old recommendation
  // back.
  await ada.post(`/social/reads/${id}/decline`)
  expect(await isShown(), 'the sender has left after finishing the book').toBe(false)
  setClock(`${today}T14:00:00Z`)
  await recommend()
  expect(await isShown(), 'the recommendation is newer than both memberships').toBe(true)
})

test('a block hides two readers from each other, but ends only the buddy reads that have no other members', async () => {
  await befriend(server.db, ada, bo)
  await befriend(server.db, ada, cy)
  const bookId = await addWork(server.db, 'Emma')
  const plan = {
    bookId, startsOn: today, chapterCount: 9, paceEnabled: true, lockChapters: false, chaptersPerWeek: 3, today,
  }
  const startRead = async (...friends: TestReader[]) => {
    const { id } = await ada.post<Created>('/social/buddy-reads', { ...plan, friendIds: friends.map(({ id }) => id) })
    for (const friend of friends) await friend.post(`/social/reads/${id}/accept?today=${today}`)
    return `/social/reads/${id}`
  }
  // Bo is in both reads. The first has no members besides him and ada, while the second also has
  // cy.
  const [readOfTwo, readOfThree] = [await startRead(bo), await startRead(bo, cy)]
  await ada.post(`${readOfThree}/messages`, { topic: 0, body: 'Hello' })
  await ada.post('/social/recommendations', { bookId, to: [bo.id], message: '', suggestBuddy: false })

  await bo.post('/me/blocks', { userId: ada.id })
  // Blocking twice must neither fail nor add a second entry, as the next line checks.
  await bo.post('/me/blocks', { userId: ada.id })
  expect(await bo.get('/me/blocks')).toEqual([{ userId: ada.id, displayName: 'Ada', username: 'ada', avatarUrl: null }])
  expect(await ada.get('/me/blocks')).toEqual([])
  // Only bo has blocked, but the effect is checked from both sides: profile, friend request and
  // search.
  for (const [reader, other] of [[ada, bo], [bo, ada]] as const) {
    expect(await reader.errorCode('GET', `/social/users/${other.username}?today=${today}`)).toBe('not_found')
    expect(await reader.errorCode('POST', '/social/friends', { userId: other.id })).toBe('not_found')
    expect(await reader.get(`/social/people?q=${other.username}`)).toEqual([])
  }
  expect(await bo.errorCode('GET', `${readOfTwo}?today=${today}`)).toBe('not_found')
  // The read of three goes on for bo, but without ada in its member list and without her message
  // in the conversation.
  const page = await bo.get<GroupRead>(`${readOfThree}?today=${today}`)
  expect(page.members.map(({ person }) => person.username)).toEqual(['bo', 'cy'])
  expect(page.conversations).toMatchObject([{ topic: 0, count: 0, unread: 0, last: null }])
  expect(await bo.get(`${readOfThree}/messages?topic=0`)).toEqual([])
  expect((await loadOverview(bo))).toMatchObject({ recommendations: [], friendsCount: 0 })

  await bo.delete(`/me/blocks/${ada.id}`)
  // Lifting the block makes ada visible again but doesn't restore the friendship.
  expect(await loadProfile(bo, 'ada')).toMatchObject({ relation: 'none' })
  expect(await bo.errorCode('POST', '/me/blocks', { userId: bo.id })).toBe('cannot_block_self')
})

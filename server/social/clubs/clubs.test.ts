/*
 * Tests clubs from creation to closing through the requests of four readers: joining, access,
 * polls, the change of owner, and what remains after accounts are deleted. Time stands at noon on
 * 5 March 2025 until a test moves it. Each club is created by ada with Emma as its first book, and
 * the page of a club is the main way to check results.
 */
import { beforeEach, expect, test } from 'vitest'
import type { Created } from '@contract/errors'
import type { Club, SocialOverview, UserBook } from '@contract/records'
import { runDueJobs } from '../../jobs'
import { addWork, befriend, password, setClock, useServer, type TestReader } from '../../testing'

const server = useServer()
let ada: TestReader, bo: TestReader, cy: TestReader, eve: TestReader
let works: string[]

// Ada and bo are friends, and so are bo and cy. Eve has no friends, so she plays the stranger.
beforeEach(async () => {
  setClock('2025-03-05T12:00:00Z')
  ada = await server.reader('ada')
  bo = await server.reader('bo')
  cy = await server.reader('cy')
  eve = await server.reader('eve')
  await befriend(server.db, ada, bo)
  await befriend(server.db, bo, cy)
  works = []
  for (const title of ['Emma', 'Persuasion', 'Villette']) works.push(await addWork(server.db, title, { pages: 90 }))
})

const today = '2025-03-05'

/**
 * Ten chapters at four a week make three weeks, which end at chapters 4, 8 and 10. The readers
 * passed as members are only invited and still have to accept. Returns the path of the club.
 */
async function createClub(visibility: Club['visibility'], ...members: TestReader[]) {
  const { id } = await ada.post<Created>('/social/clubs', {
    name: ' Night owls ', bookId: works[0], chapterCount: 10, chaptersPerWeek: 4, visibility, startsOn: today, today,
    memberIds: members.map(({ id }) => id),
  })
  return `/social/clubs/${id}`
}

const loadClub = (reader: TestReader, path: string) => reader.get<Club>(`${path}?today=${today}`)
const loadOverview = (reader: TestReader) => reader.get<SocialOverview>(`/social/overview?today=${today}`)

test('a reader who accepts the invitation to a club\'s book also joins the club, but not the other way round', async () => {
  const path = await createClub('private', bo)
  const [invitation] = (await loadOverview(bo)).invitations
  expect(invitation).toMatchObject({ kind: 'club', clubId: path.split('/').at(-1), book: { title: 'Emma' } })
  // Bo accepts the book, not the club, yet the page then shows him as joined in both.
  await bo.post(`/social/reads/${invitation?.groupReadId}/accept?today=${today}`)
  const page = await loadClub(bo, path)
  expect(page).toMatchObject({
    name: 'Night owls', myStatus: 'joined', myRole: 'member', currentStatus: 'joined', myChapter: 0, membersCount: 2,
    general: { topic: 0, open: true },
    current: { weekFrom: 1, weekTo: 4, daysLeft: 7, averageChapter: 0, lockChapters: true },
  })
  expect(page.members.map(({ person, role }) => [person.username, role])).toEqual([['ada', 'owner'], ['bo', 'member']])
  // The last week has only two chapters, so it unlocks at 10 instead of 12.
  expect(page.weeks.map(({ week, open, unlockChapter }) => [week, open, unlockChapter]))
    .toEqual([[1, false, 4], [2, false, 8], [3, false, 10]])

  // Bo isn't the owner, but a member may invite his own friends too.
  await bo.post(`${path}/invite`, { userIds: [cy.id] })
  await cy.post(`${path}/join?today=${today}`)
  // The other way round: joining the club leaves cy merely invited to the book, without a chapter
  // and with an empty library.
  expect(await loadClub(cy, path)).toMatchObject({ myStatus: 'joined', currentStatus: 'invited', myChapter: null })
  expect(await cy.get('/library')).toEqual([])
  expect((await loadOverview(cy)).reads).toMatchObject([{ kind: 'club', clubName: 'Night owls' }])
})

// The second value is the error that a stranger gets, or null if the club is open to them.
test.each([
  ['private', 'not_found'],
  ['public', null],
] as const)('checks who may open and join a %s club without an invitation', async (visibility, code) => {
  const path = await createClub(visibility)
  const { current } = await loadClub(ada, path)
  // Topic 0 is the general one. The message is there to check what eve sees before and after she
  // joins the read.
  await ada.post(`/social/reads/${current?.id}/messages`, { topic: 0, body: 'Only for readers' })
  if (code) {
    expect(await eve.errorCode('GET', `${path}?today=${today}`)).toBe(code)
    expect(await eve.errorCode('POST', `${path}/join?today=${today}`)).toBe(code)
    return
  }
  // Before joining, eve learns that there is one message, but not what it says.
  expect(await loadClub(eve, path)).toMatchObject({ myStatus: null, general: { count: 1, unread: 0, last: null } })
  // The book can't be accepted from outside the club. After joining, the same request works and
  // the message appears.
  expect(await eve.errorCode('POST', `/social/reads/${current?.id}/accept?today=${today}`)).toBe('not_found')
  await eve.post(`${path}/join?today=${today}`)
  await eve.post(`/social/reads/${current?.id}/accept?today=${today}`)
  expect((await loadClub(eve, path)).general?.last?.body).toBe('Only for readers')
})

test('rejects polls with fewer than two different books, and invitations that name no readers or name strangers', async () => {
  const path = await createClub('public')
  // The last case has two entries but only one distinct book, so duplicates must not count.
  for (const bookIds of [[], [works[0]], [works[0], works[0]]]) {
    expect(await ada.errorCode('POST', `${path}/polls`, { bookIds })).toBe('invalid_options')
  }
  expect(await ada.errorCode('POST', `${path}/invite`, { userIds: [] })).toBe('invalid_members')
  // Bo is a friend and eve isn't: one stranger is enough to refuse the whole invitation.
  expect(await ada.errorCode('POST', `${path}/invite`, { userIds: [bo.id, eve.id] })).toBe('not_friends')
})

test('gives each member one vote in the owner\'s poll, and closes it when the next book starts', async () => {
  const path = await createClub('private', bo)
  const poll = { bookIds: [works[1], works[2]] }
  // Bo joins first, so that the refusal below is due to his role and not to a missing membership.
  await bo.post(`${path}/join?today=${today}`)
  expect(await bo.errorCode('POST', `${path}/polls`, poll)).toBe('not_owner')
  await ada.post(`${path}/polls`, poll)
  // The same books in another order don't open a second poll, and the options keep the order of
  // the first request.
  await ada.post(`${path}/polls`, { bookIds: poll.bookIds.toReversed() })
  const [openPoll, ...others] = (await loadClub(bo, path)).polls
  expect(others).toEqual([])
  expect(openPoll?.options.map(({ book, percent }) => [book.title, percent])).toEqual([['Persuasion', 0], ['Villette', 0]])

  const vote = (reader: TestReader, optionIndex: number) =>
    reader.post(`/social/polls/${openPoll?.id}/vote`, { optionId: openPoll?.options[optionIndex]?.id })
  await vote(ada, 0)
  await vote(bo, 0)
  // Bo's second vote replaces his first. That leaves one vote for each option, so the total is 2
  // and both have 50 percent.
  await vote(bo, 1)
  expect((await loadClub(bo, path)).polls).toMatchObject([{
    total: 2, myVote: openPoll?.options[1]?.id, closed: false, options: [{ percent: 50 }, { percent: 50 }],
  }])

  // Kept from before the change of book, to check later that the old read no longer takes
  // messages.
  const { current: previousRead } = await loadClub(ada, path)
  // Starts five days after today, so the page shows week 0 until then.
  const next = { bookId: works[2], chaptersPerWeek: 4, startsOn: '2025-03-10', today }
  expect(await bo.errorCode('POST', `${path}/books`, next)).toBe('not_owner')
  await ada.post(`${path}/books`, next)
  // Repeats the request, as after a lost response. It must succeed again and leave the same book
  // as the current read.
  await ada.post(`${path}/books`, next)
  const page = await loadClub(bo, path)
  expect(page).toMatchObject({
    currentStatus: 'invited', current: { book: { title: 'Villette' }, week: 0, weeks: 3, readers: [{ person: { username: 'ada' } }] },
    polls: [{ closed: true }],
  })
  // Bo already belongs to the club, so this invitation is for the book alone and has no `clubId`,
  // unlike the one that he got with the club.
  expect((await loadOverview(bo)).invitations).toMatchObject([{ kind: 'club', groupReadId: page.current?.id, clubId: null }])
  expect(await ada.errorCode('POST', `/social/reads/${previousRead?.id}/messages`, { topic: 0, body: 'Into the void' })).toBe('not_found')
  expect(await bo.errorCode('POST', `/social/polls/${openPoll?.id}/vote`, { optionId: openPoll?.options[0]?.id })).toBe('poll_closed')

  await bo.post('/me/delete', { password })
  // Only ada's vote for the first option remains, which makes 1 of 1, or 100 percent. The empty
  // object matches the second option whatever its values.
  expect((await loadClub(ada, path)).polls, 'the vote of a deleted account doesn\'t count').toMatchObject([{ total: 1, options: [{ percent: 100 }, {}] }])
})

// The requests are wrapped in functions because this table is built before `beforeEach` assigns
// the readers.
test.each([
  ['leaves', 'ada', (path: string) => ada.post(`${path}/leave`)],
  ['deletes their account', 'eve', () => ada.post('/me/delete', { password })],
])('passes a club to its longest-standing member, or closes it if it has no other member, when its owner %s', async (_, expectedInviter, removeOwner) => {
  const path = await createClub('public', bo)
  // Bo is only invited here and never joins, so nobody can take over this club.
  const clubWithoutMembers = await createClub('public', bo)
  await eve.post(`${path}/join?today=${today}`)
  // Eve joined an hour before bo. Bo was invited earlier, so the test shows that the time of
  // joining decides.
  setClock('2025-03-05T13:00:00Z')
  await bo.post(`${path}/join?today=${today}`)
  await removeOwner(path)
  // Leaving concerns one club at a time, while deleting the account has already removed ada from
  // both.
  if (expectedInviter === 'ada') await removeOwner(clubWithoutMembers)
  expect((await loadClub(eve, path)).members.map(({ person, role }) => [person.username, role]))
    .toEqual([['eve', 'owner'], ['bo', 'member']])
  expect(await eve.errorCode('GET', `${clubWithoutMembers}?today=${today}`)).toBe('not_found')
  // Bo still has the invitation to the first club's book, and the closed club's is gone. If ada
  // only left, she remains the inviter. If her account is deleted, the new owner eve takes her
  // place.
  expect((await loadOverview(bo)).invitations).toMatchObject([{ from: { username: expectedInviter } }])
})

test('reopens a club without members when its former owner restores their account', async () => {
  const path = await createClub('public', bo)
  await bo.post(`${path}/join?today=${today}`)
  await ada.post('/me/delete', { password })
  setClock('2025-03-06T12:00:00Z')
  // With ada's account deleted, bo was the last member, so the club closes when he leaves.
  await bo.post(`${path}/leave`)
  expect(await bo.errorCode('GET', `${path}?today=${today}`)).toBe('not_found')
  // Logging in during the time before erasure restores the account. The club then opens again with
  // ada as its owner and the same current book.
  await server.guest.send('POST', '/auth/login', { login: 'ada', password })
  const page = await eve.get<Club>(`${path}?today=${today}`)
  expect(page).toMatchObject({ members: [{ person: { username: 'ada' }, role: 'owner' }], current: { book: { title: 'Emma' } } })
})

test('keeps the books read together in a closed club when another reader\'s account is erased', async () => {
  const path = await createClub('public', bo)
  await bo.post(`${path}/join?today=${today}`)
  const readId = (await loadClub(bo, path)).current?.id
  await bo.post(`/social/reads/${readId}/accept?today=${today}`)
  // Both finish the book before they leave. The club then has no members and closes, but the read
  // that they shared must stay.
  for (const reader of [ada, bo]) {
    const [book] = await reader.get<UserBook[]>('/library')
    await reader.patch(`/library/${book?.id}`, { status: 'read', localDate: today })
    await reader.post(`${path}/leave`)
  }
  // Eve has nothing to do with the club. Her account is erased by the jobs 58 days later, and that
  // cleanup must not remove the closed club's read.
  await eve.post('/me/delete', { password })
  setClock('2025-05-02T12:00:00Z')
  await runDueJobs(server.services)
  // The shared history of ada and bo still counts the one book as read together.
  expect(await ada.get(`/social/together/${bo.id}?year=2025`)).toMatchObject({ books: 1, readAlongs: 1 })
})

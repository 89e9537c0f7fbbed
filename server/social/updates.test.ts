/*
 * Checks which readers receive a live event after an action, and of which kind. Before each test,
 * five readers get friendships, a buddy read and a club, and only then are listeners attached.
 * Every listener writes lines such as "bo update read" into one shared list. A test performs its
 * action, waits until a final marker event has come through, and compares the distinct lines with
 * the expected ones.
 */
import { randomUUID } from 'node:crypto'
import { afterEach, beforeEach, expect, test } from 'vitest'
import type { Created } from '@contract/errors'
import type { Club, LoginSession, UserBook } from '@contract/records'
import { publishEvent } from '../live'
import { addWork, befriend, setClock, useServer, type TestReader } from '../testing'

// Ada owns the club and started the buddy read, bo has joined the read, and cy is invited. Dan and eve are in neither.

const server = useServer()
const today = '2025-03-05'
let ada: TestReader, bo: TestReader, cy: TestReader, dan: TestReader, eve: TestReader
let readPath: string, clubPath: string
let plan: object
/**
 * Listeners look this variable up whenever an event arrives, so the setup can empty it by
 * assigning a new array.
 */
let receivedEvents: string[] = []
let removeListeners: (() => void)[] = []

beforeEach(async () => {
  // Noon leaves hours on both sides before the UTC date would differ from `today`.
  setClock(`${today}T12:00:00Z`)
  ada = await server.reader('ada')
  bo = await server.reader('bo')
  cy = await server.reader('cy')
  dan = await server.reader('dan')
  eve = await server.reader('eve')
  // Ada is a friend of bo, cy and dan, and eve is a friend of bo only. When bo changes his name,
  // ada and eve hear of it as friends and cy through what they share, but dan doesn't.
  await befriend(server.db, ada, bo)
  await befriend(server.db, ada, cy)
  await befriend(server.db, ada, dan)
  await befriend(server.db, bo, eve)
  const friends = [bo.id, cy.id]
  // With 90 pages and 9 chapters, a chapter has 10 pages, so progress to page 30 means that
  // chapter 3 has been read.
  const bookId = await addWork(server.db, 'Emma', { pages: 90 })
  plan = { bookId, startsOn: today, chapterCount: 9, chaptersPerWeek: 3, today }
  const createdRead = await ada.post<Created>('/social/buddy-reads', {
    ...plan, paceEnabled: true, lockChapters: true, friendIds: friends,
  })
  readPath = `/social/reads/${createdRead.id}`
  // Only bo accepts. Cy stays invited, and so gets updates about the read but no messages.
  await bo.post(`${readPath}/accept?today=${today}`)
  const createdClub = await ada.post<Created>('/social/clubs', { ...plan, name: 'Owls', visibility: 'public', memberIds: friends })
  clubPath = `/social/clubs/${createdClub.id}`

  removeListeners = []
  // Lets the events of the setup pass before the listeners are attached. Otherwise they could
  // arrive late and be taken for results of the test.
  await waitForAllEvents()
  receivedEvents = []
  removeListeners = await Promise.all([ada, bo, cy, dan, eve].map(async reader => {
    // The listener uses the session that the reader's own requests run in, so it stands for the
    // device that makes the change.
    const [session] = await reader.get<LoginSession[]>('/me/sessions')
    return listen(reader, reader.username, String(session?.id))
  }))
})

const listen = ({ id }: TestReader, name: string, sessionId: string) => server.services.eventStreams.add({
  readerId: id,
  sessionId,
  end: () => {},
  send: event => {
    // The club has a shared read too, so the id is compared with the buddy read's path. Only
    // events about the buddy read get the suffix.
    const isAboutRead = 'groupReadId' in event && readPath.endsWith(String(event.groupReadId))
    receivedEvents.push([name, event.kind, ...isAboutRead ? ['read'] : []].join(' '))
  },
})

afterEach(() => removeListeners.forEach(remove => remove()))

/** Events arrive in the order of sending, so once a final one has arrived, all earlier ones have. */
async function waitForAllEvents(): Promise<string[]> {
  // No reader has this random id, so the marker reaches only this listener and adds no line to the
  // list.
  const listener = randomUUID()
  await new Promise<void>(resolve => {
    const stream = { readerId: listener, sessionId: listener, end: () => {}, send: () => resolve() }
    removeListeners.push(server.services.eventStreams.add(stream))
    // The promise isn't awaited, because the arrival of the event is what ends the wait.
    void server.db.transaction(tx => publishEvent(tx, { kind: 'update', to: [listener] }))
  })
  // Removing duplicates and sorting means that tests check who is told what, but not how often or
  // in which order.
  return [...new Set(receivedEvents)].sort()
}

const expectEvents = async (lines: string[]) => expect(await waitForAllEvents()).toEqual([...new Set(lines)].sort())

/**
 * Takes the first book of the library, so it is meant for readers who have only the book from the
 * setup.
 */
const bookPath = async (reader: TestReader) => `/library/${(await reader.get<UserBook[]>('/library'))[0]?.id}`
const readUpdates = ['ada update read', 'bo update read', 'cy update read']
/**
 * Ada's friends, who are affected when she hides something. She isn't in the list herself, and
 * neither is eve.
 */
const friendUpdates = ['bo update', 'cy update', 'dan update']
const clubUpdates = ['ada update', 'bo update', 'cy update']

// The actions are functions because this table is built before the setup has run. Paths, ids and
// `plan` have no values yet at that point and must be read only when the action is called.
test.each<[string, () => Promise<unknown>, string[]]>([
  ['a friend request', () => eve.post('/social/friends', { userId: ada.id }), ['ada update', 'eve update']],
  ['the end of a friendship', () => eve.delete(`/social/friends/${bo.id}`), ['bo update', 'eve update']],
  ['the removal of somebody who isn\'t a friend', () => eve.delete(`/social/friends/${cy.id}`), []],
  ['a block', () => eve.post('/me/blocks', { userId: cy.id }), ['cy update', 'eve update']],
  ['a general message', () => ada.post(`${readPath}/messages`, { topic: 0, body: 'x' }), ['ada message', 'bo message']],
  ['a new pace', () => bo.patch(readPath, { paceEnabled: false, lockChapters: true, chaptersPerWeek: 3 }), readUpdates],
  ['a corrected buddy read', () => ada.post('/social/buddy-reads', {
    ...plan, chapterCount: 5, paceEnabled: true, lockChapters: true, friendIds: [bo.id, cy.id],
  }), readUpdates],
  ['a declined invitation', () => cy.post(`${readPath}/decline`), readUpdates],
  ['a reader leaving the buddy read', () => bo.post(`${readPath}/decline`), readUpdates],
  ['progress in the buddy read', async () => bo.post(`${await bookPath(bo)}/progress`, { page: 30, minutes: 5, localDate: today }), readUpdates],
  ['a new club member', () => eve.post(`${clubPath}/join?today=${today}`), [...clubUpdates, 'eve update']],
  ['a new club', () => ada.post('/social/clubs', { ...plan, name: 'Larks', visibility: 'private', memberIds: [dan.id] }),
    ['ada update', 'dan update']],
  ['a new name', () => bo.patch('/me', { displayName: 'Beau' }), ['ada update', 'cy update', 'eve update']],
  ['an invitation to the club', () => ada.post(`${clubPath}/invite`, { userIds: [dan.id] }), [...clubUpdates, 'dan update']],
  ['a hidden bookcase', () => ada.patch('/me/privacy', { shelvesVisibility: 'private' }), friendUpdates],
  ['a hidden shelf', () => ada.put('/privacy/shelves', { shelf: 'reading', level: 'private' }), friendUpdates],
  ['a hidden book', async () => ada.put(`${await bookPath(ada)}/private`, { private: true }), friendUpdates],
])('sends events about %s only to the readers concerned', async (_, act, expected) => {
  await act()
  await expectEvents(expected)
})

test('sends a message about a chapter only to members who have read the chapter', async () => {
  // Opens the conversation of chapter 3 for ada alone. Bo has joined but has read nothing, so he
  // must not get the message.
  await ada.post(`${await bookPath(ada)}/progress`, { page: 30, minutes: 5, localDate: today })
  await ada.post(`${readPath}/messages`, { topic: 3, body: 'So that is why!' })
  // The updates come from the progress. The message adds just the last line, since its sender is
  // notified as well.
  await expectEvents([...readUpdates, 'ada update', 'bo update', 'cy update', 'ada message'])
})

test('notifies a reader\'s other devices of changes, but not after a GET or rejected request', async () => {
  // A different session id makes this a second device. It is added to the list so that it is
  // removed after the test like the others.
  removeListeners.push(listen(eve, 'eve\'s tablet', randomUUID()))
  await eve.get('/me')
  await eve.errorCode('PATCH', '/me/settings', { dailyGoalMinutes: -1 })
  // The list isn't emptied afterwards, so the last check covers the whole test. It also shows that
  // the session that made the change gets no event.
  await expectEvents([])
  await eve.patch('/me/settings', { dailyGoalMinutes: 30 })
  await expectEvents(['eve\'s tablet changed'])
})

test('notifies all members when their club starts its next book', async () => {
  const bookId = await addWork(server.db, 'Villette')
  await ada.post(`${clubPath}/books`, { bookId, chaptersPerWeek: 5, startsOn: today, today })
  await expectEvents(clubUpdates)
  // At 5 chapters a week, 4 weeks stand for 16 to 20 chapters, although the request contains no
  // chapter count. The page is loaded as cy to show that a member other than the owner sees the
  // new book.
  expect((await cy.get<Club>(`${clubPath}?today=${today}`)).current).toMatchObject({ book: { title: 'Villette' }, weeks: 4 })
})

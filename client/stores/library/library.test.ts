// @vitest-environment happy-dom
import { flushPromises } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, test, vi } from 'vitest'
import type { HomeData, UserBook } from '@contract/records'
import { fakeServer } from '@/testing/fakeServer'
import { dayKey } from '@/utils/dates/days'
import { bookRemoved, readerChanged } from '../events'
import { useLibraryStore } from '.'

/**
 * This has to equal the default date of `loadHome`, because the fake server finds its rule for
 * home by the whole address including the date.
 */
const today = dayKey()
/**
 * Each book belongs to a work of its own. The cast lets tests leave out the remaining fields of a
 * record.
 */
const userBook = (id: string, fields: Partial<UserBook> = {}) =>
  ({ id, status: 'reading', progressPage: 10, rating: null, book: { id: `work-${id}` }, ...fields }) as UserBook

const home = () => ({
  reading: [userBook('emma'), userBook('dracula')],
  today: { date: today, minutes: 0, stamped: false },
  week: [{ date: today, minutes: 0, state: 'none', kind: null }],
}) as unknown as HomeData

/**
 * `loadHome` waits for both responses, so both need a rule. Requests without a rule stay open
 * until a test answers them through `server.call`, which lets it choose the order of events.
 */
async function openLibrary() {
  const server = fakeServer({
    [`GET /home?date=${today}`]: home(),
    'GET /home/books': { automatic: 'emma', chosen: ['emma', 'dracula'] },
  })
  const library = useLibraryStore()
  await library.loadHome()
  return { server, library }
}

beforeEach(() => {
  localStorage.clear()
  setActivePinia(createPinia())
})

test('updates home when a book or today\'s minutes change', async () => {
  const { library } = await openLibrary()
  // Emma leaves the list because `reading` filters by the current status. Oz is unknown to the
  // store, so `remember` counts it as new, and the status event puts it in front.
  library.remember(userBook('emma', { status: 'read' }))
  library.remember(userBook('oz'))
  expect(library.reading.map(book => book.id)).toEqual(['oz', 'dracula'])
  // The server suggests emma, which is no longer being read, so the search starts without a book.
  // Oz at 08:00 replaces nothing, then dracula at 20:00 replaces oz.
  library.remember(userBook('dracula', { lastReadAt: `${today}T20:00:00Z` }))
  library.remember(userBook('oz', { lastReadAt: `${today}T08:00:00Z` }))
  expect(library.homeBooks?.automatic, 'the book that was read last').toBe('dracula')

  const day = { date: today, goalMinutes: 20, stampMinutes: 20 }
  library.setToday({ ...day, minutes: 12, minutesLeft: 8, stamped: false, currentStreak: 3 })
  expect(library.home?.week[0]).toMatchObject({ minutes: 12, state: 'none' })
  library.setToday({ ...day, minutes: 20, minutesLeft: 0, stamped: true, currentStreak: 4 })
  expect(library.home?.week[0]).toMatchObject({ minutes: 20, state: 'stamp' })
  library.setToday({ date: '2024-12-31', minutes: 5, goalMinutes: 20, minutesLeft: 15, stampMinutes: 20, stamped: false, currentStreak: 0 })
  expect(library.home?.today.minutes, 'an earlier day doesn\'t replace today').toBe(20)
})

test('the later of two choices for home wins', async () => {
  const { server, library } = await openLibrary()
  const first = library.setHomeBooks(['dracula'])
  const second = library.setHomeBooks([])
  await flushPromises()
  // This response still contains dracula, but the second choice is pending and must stay visible.
  server.call('PUT /home/books').answer({ automatic: 'emma', chosen: ['dracula'] })
  await first
  expect(library.homeBooks?.chosen).toEqual([])
  await flushPromises()
  server.call('PUT /home/books').answer({ automatic: 'emma', chosen: [] })
  await second
  // Neither book has a `lastReadAt`, so the server's suggestion remains the automatic book.
  expect(library.homeBooks).toEqual({ automatic: 'emma', chosen: [] })
})

test('rolls back only the failed one of two pending changes', async () => {
  const { server, library } = await openLibrary()
  const finishing = library.patch('emma', { status: 'read' })
  const rating = library.patch('emma', { rating: 4 })
  // The status changes on the device before any request is answered.
  expect(library.reading.map(book => book.id)).toEqual(['dracula'])

  await flushPromises()
  // The second patch waits in the queue of the same book, so this refusal concerns only the
  // status. The rating must survive the rollback although it hasn't been sent.
  server.call('PATCH /library/emma').refuse('internal', 500)
  await expect(finishing).rejects.toMatchObject({ code: 'internal' })
  expect(library.books.get('emma')).toMatchObject({ status: 'reading', rating: 4 })
  await flushPromises()
  server.call('PATCH /library/emma').answer({ ...userBook('emma', { rating: 4 }), newBadges: [] })
  await rating
  expect(library.books.get('emma')).toMatchObject({ status: 'reading', rating: 4 })
  // Emma returns to its old place because the list of home kept its id all the time. Only the
  // filter by status had hidden it.
  expect(library.reading.map(book => book.id)).toEqual(['emma', 'dracula'])
  expect(library.finishBadges).toEqual({})
})

test('a stale response doesn\'t undo a change', async () => {
  const { server, library } = await openLibrary()
  const loading = library.get('emma', true)
  const rating = library.patch('emma', { rating: 4 })
  await flushPromises()
  // The response has no rating yet, but a newer page. Merging must take the page and keep the
  // pending rating.
  server.call('GET /library/emma').answer(userBook('emma', { progressPage: 20 }))
  await loading
  expect(library.books.get('emma')).toMatchObject({ rating: 4, progressPage: 20 })
  server.call('PATCH /library/emma').answer({ ...userBook('emma', { rating: 4 }), newBadges: [] })
  await rating
  expect(library.books.get('emma')?.rating).toBe(4)
})

test('the response to a change replaces fields from a stale response', async () => {
  const { server, library } = await openLibrary()
  const finishing = library.patch('emma', { status: 'read' })
  const loading = library.get('emma', true)
  await flushPromises()
  // The book was read before the server finished it, so the response has the old status and no
  // finish date.
  server.call('GET /library/emma').answer(userBook('emma', { finishedOn: null }))
  await loading
  expect(library.books.get('emma')?.status).toBe('read')
  const finished = userBook('emma', { status: 'read', finishedOn: today })
  server.call('PATCH /library/emma').answer({ ...finished, newBadges: [] })
  await finishing
  // The finish date of the stale response must be gone, and `newBadges` must not end up in the
  // stored record.
  expect(library.books.get('emma')).toEqual(finished)
})

test('loads home again if a change has made the response stale', async () => {
  const { server, library } = await openLibrary()
  const homeCall = `GET /home?date=${today}`
  // Without its rule, the next request for home stays open, so that progress can be saved in the
  // meantime.
  delete server.rules[homeCall]
  const loading = library.loadHome()
  const older = server.call(homeCall)
  const reading = library.progress('emma', 30, 20)
  await flushPromises()
  const now = { ...home().today, minutes: 20 }
  server.call('POST /library/emma/progress').answer({ userBook: userBook('emma', { progressPage: 30 }), today: now })
  await reading

  // Saving progress has made this response outdated. It must be ignored, and home is requested a
  // second time.
  older.answer(home())
  await flushPromises()
  expect([library.home?.today.minutes, library.reading[0]?.progressPage]).toEqual([20, 30])
  server.call(homeCall).answer({ ...home(), reading: [userBook('emma', { progressPage: 30 })], today: now })
  await loading
  expect([library.home?.today.minutes, library.reading[0]?.progressPage]).toEqual([20, 30])
})

test('removes a book only after the server has confirmed it', async () => {
  const { server, library } = await openLibrary()
  const removed = vi.fn()
  bookRemoved.on(removed)

  const failing = library.remove('emma')
  server.call('DELETE /library/emma').dropConnection()
  await flushPromises()
  // `remove` tries once more after a lost connection, so it fails only when the second request is
  // lost, too.
  server.call('DELETE /library/emma').dropConnection()
  await expect(failing).rejects.toMatchObject({ code: 'offline' })
  expect(library.books.get('emma')).toBeDefined()
  expect(removed).not.toHaveBeenCalled()

  const removing = library.remove('emma')
  server.call('DELETE /library/emma').answer()
  await removing
  expect(library.reading.map(book => book.id)).toEqual(['dracula'])
  // With emma gone, the server's suggestion matches no book, and dracula has no `lastReadAt`, so
  // there is no automatic book.
  expect(library.homeBooks).toEqual({ automatic: null, chosen: ['dracula'] })
  expect(removed).toHaveBeenCalledWith({ userBookId: 'emma', workId: 'work-emma' })

  // If the server doesn't know the book, it counts as removed.
  const removedElsewhere = library.remove('dracula')
  server.call('DELETE /library/dracula').refuse('not_found', 404)
  await removedElsewhere
  expect(library.reading).toEqual([])
})

test('clears everything when the reader changes', async () => {
  const { library } = await openLibrary()
  await readerChanged.trigger()
  // The state holds only the refs of the store. Home is computed, so it is checked separately.
  expect(library.$state).toEqual({ books: new Map(), finishBadges: {}, stopped: {} })
  expect([library.home, library.homeBooks]).toEqual([null, null])
})

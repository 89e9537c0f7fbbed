// @vitest-environment happy-dom
import { flushPromises } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, test } from 'vitest'
import type { BestsellerLists, DiscoverPage } from '@contract/records'
import { fakeServer } from '@/testing/fakeServer'
import { useDiscoverStore } from './discover'
import { bookRemoved, bookTextsChanged, readerChanged } from './events'
import { useUiStore } from './ui'

const work = { id: 'dune' }
const userBook = (status: string) => ({ id: 'mine', status, book: work })
/**
 * Builds a new list on each call, because the store writes changed statuses into the entries of a
 * loaded list.
 */
const bestsellers = () => ({
  lists: [{ genre: null, books: [{ book: work, myStatus: 'tbr', myUserBookId: 'mine' }] }],
}) as unknown as BestsellerLists

beforeEach(() => setActivePinia(createPinia()))

test('adds a book only once after a double press, and removes it after a later one', async () => {
  const server = fakeServer({ 'GET /library/mine': userBook('tbr'), 'DELETE /library/mine': undefined })
  const discover = useDiscoverStore()
  void discover.toggleWant(work)
  // The first press has put the work into pendingWorkIds, so this one returns at once and a single
  // POST goes out.
  void discover.toggleWant(work)
  // The mark is still an empty string here. isAdded looks for the key and not for a filled value,
  // so it is already true.
  expect([discover.isAdded('dune'), server.names()]).toEqual([true, ['POST /library']])
  server.call('POST /library').answer(userBook('tbr'))
  await flushPromises()
  expect(discover.added).toEqual({ dune: 'mine' })

  // The mark now holds 'mine', so this press takes the removal path: it refetches the book, finds
  // the status 'tbr' and deletes it.
  await discover.toggleWant(work)
  expect([discover.added, server.names().at(-1)]).toEqual([{}, 'DELETE /library/mine'])
})

test('doesn\'t remove a book that the reader has started elsewhere, but shows its status', async () => {
  const server = fakeServer({
    'GET /discover/bestsellers?lang=en': bestsellers(),
    'GET /library/mine': userBook('reading'),
  })
  const discover = useDiscoverStore()
  await discover.loadBestsellers()
  expect(discover.isAdded('dune')).toBe(true)
  // The refetched status is 'reading', so workStatusChanged is triggered instead of a deletion.
  // The store's own handler then marks the work as being on another shelf and writes the status
  // into the loaded list.
  await discover.toggleWant(work)
  expect(server.names()).not.toContain('DELETE /library/mine')
  expect([discover.isAdded('dune'), discover.canSuggest('dune')]).toEqual([false, false])
  expect(discover.bestsellers?.lists[0]?.books[0]?.myStatus).toBe('reading')
})

test.each([['tbr', true], ['reading', false]])('shows the status %s of a tip that was added on another device', async (status, isAdded) => {
  const server = fakeServer({ 'GET /books/dune': { ...work, myBook: userBook(status) } })
  const discover = useDiscoverStore()
  void discover.toggleWant(work)
  server.call('POST /library').refuse('already_in_library', 409)
  await flushPromises()
  // Both answers agree in each case: 'tbr' doesn't count as another shelf, so the work can still
  // be suggested, while 'reading' rules out both.
  expect([discover.isAdded('dune'), discover.canSuggest('dune')]).toEqual([isAdded, isAdded])
  expect(useUiStore().toasts.at(-1)?.key).toBe('errors.already_in_library')
})

test('restores a book after a failed removal, unless it no longer exists', async () => {
  const server = fakeServer({ 'GET /discover/bestsellers?lang=en': bestsellers() })
  const discover = useDiscoverStore()
  await discover.loadBestsellers()
  void discover.toggleWant(work)
  // The mark is deleted before the first request of the removal, so the work looks removed at
  // once.
  expect(discover.isAdded('dune')).toBe(false)
  server.call('GET /library/mine').dropConnection()
  await flushPromises()
  // The catch block has put back the former id, 'mine'.
  expect(discover.isAdded('dune')).toBe(true)
  expect(useUiStore().toasts.at(-1)?.key).toBe('errors.offline')

  void discover.toggleWant(work)
  // A 404 for a book that had an id means that it is already gone, so toggleTbr returns before it
  // would restore the mark or show an error.
  server.call('GET /library/mine').refuse('not_found', 404)
  await flushPromises()
  expect(discover.isAdded('dune')).toBe(false)
})

test('a reloaded list updates the status of its books, except during a pending change', async () => {
  const list = 'GET /discover/bestsellers?lang=en'
  const server = fakeServer({ [list]: bestsellers() })
  const discover = useDiscoverStore()
  await discover.loadBestsellers()
  const removing = discover.toggleWant(work)
  // This response still says 'tbr', but the work is pending, so setWorkStatus leaves the deleted
  // mark alone.
  await discover.loadBestsellers()
  expect(discover.isAdded('dune')).toBe(false)
  server.call('GET /library/mine').dropConnection()
  await removing
  expect(discover.isAdded('dune')).toBe(true)

  // Nothing is pending any more, so the status 'read' from the list now deletes the mark and puts
  // the work on another shelf.
  server.rules[list] = { lists: [{ genre: null, books: [{ book: work, myStatus: 'read', myUserBookId: 'mine' }] }] }
  await discover.loadBestsellers()
  expect([discover.isAdded('dune'), discover.isOnOtherShelf('dune')]).toEqual([false, true])
})

test('deletes a new book if the reader removed the work while it was being added', async () => {
  const server = fakeServer({ 'DELETE /library/mine': undefined })
  const discover = useDiscoverStore()
  void discover.toggleWant(work)
  // The event deletes the mark that the pending addition has set. Once the POST is answered,
  // addToTbr misses the mark and removes the new book, 'mine', rather than 'older'.
  await bookRemoved.trigger({ userBookId: 'older', workId: 'dune' })
  server.call('POST /library').answer(userBook('tbr'))
  await flushPromises()
  expect([discover.added, server.names()]).toEqual([{}, ['POST /library', 'DELETE /library/mine']])
})

test('returns a cached page at once and refreshes it', async () => {
  const request = 'GET /discover?season=winter&lang=en&mood=cozy'
  const server = fakeServer({ [request]: { tbrCount: 1, bestsellers: null } })
  const discover = useDiscoverStore()
  await discover.load('cozy', 'winter')
  // Without a rule the refresh stays unanswered, so the page returned next must be the cached one.
  delete server.rules[request]
  expect(await discover.load('cozy', 'winter')).toMatchObject({ tbrCount: 1 })
  server.call(request).answer({ tbrCount: 2, bestsellers: null } as DiscoverPage)
  await flushPromises()
  expect(discover.pages.cozy?.tbrCount).toBe(2)

  await readerChanged.trigger()
  expect(discover.pages).toEqual({})
})

test('clears pages with old titles when the language changes', async () => {
  fakeServer({ 'GET /discover?season=winter&lang=en': { tbrCount: 1, bestsellers: null } })
  const discover = useDiscoverStore()
  await discover.load('', 'winter')
  await bookTextsChanged.trigger()
  // Not awaited, so the check below runs before a response can fill the pages again.
  void discover.load('', 'winter')
  expect(discover.pages).toEqual({})
})

test('shows the page that was requested last, whichever response arrives first', async () => {
  const server = fakeServer()
  const discover = useDiscoverStore()
  // Both requests are for the mood '', so they compete for the same entry in pages although their
  // seasons differ.
  const loads = [discover.fetch('', 'autumn'), discover.fetch('', 'winter')]
  server.call('GET /discover?season=winter&lang=en').answer({ tbrCount: 2, bestsellers: null } as DiscoverPage)
  await loads[1]
  server.call('GET /discover?season=autumn&lang=en').answer({ tbrCount: 1, bestsellers: null } as DiscoverPage)
  await loads[0]
  expect(discover.pages['']?.tbrCount).toBe(2)
})

test('rolls back a dismissed tip and a rating if saving fails', async () => {
  const server = fakeServer()
  const discover = useDiscoverStore()
  void discover.dismiss('dune', 'not_for_me')
  expect(discover.hidden).toEqual({ dune: true })
  server.call('POST /discover/dismiss').refuse('internal', 500)

  void discover.rate('dune', 3)
  // Keeps hold of the request for rating 3, so that rating 4 can be confirmed before it fails.
  const three = server.call('POST /discover/rate')
  void discover.rate('dune', 4)
  server.call('POST /discover/rate').answer()
  three.refuse('internal', 500)
  await flushPromises()
  // The dismissal's key is deleted and not set to false, hence the empty object. The failed 3 is
  // older than the confirmed 4, so its rollback must leave 4 in place.
  expect([discover.hidden, discover.rated]).toEqual([{}, { dune: 4 }])
})

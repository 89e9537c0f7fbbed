// @vitest-environment happy-dom
import { flushPromises } from '@vue/test-utils'
import { createPinia, disposePinia, getActivePinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, test } from 'vitest'
import type { Status } from '@contract/keys'
import type { UserBook } from '@contract/records'
import { manualSlotOrder, swapIntoSlot } from '@contract/shelfLayout'
import { fakeServer } from '@/testing/fakeServer'
import { bookRemoved, booksImported, readerChanged } from '../events'
import { useLibraryStore } from '../library'
import { defaultShelfSettings, useShelfStore } from '.'

/**
 * Holds just the fields that these tests need, hence the cast. The id of the work is derived from
 * the id of the book, so `new` belongs to `work-new`.
 */
const book = (id: string, position: number | null, status: Status = 'tbr') =>
  ({ id, position, status, book: { id: `work-${id}` } }) as UserBook

// The selected period is kept in `localStorage`, so a new Pinia alone wouldn't reset it between
// tests.
beforeEach(() => {
  localStorage.clear()
  setActivePinia(createPinia())
})
// Otherwise, the stores of earlier tests would still react to events.
afterEach(() => {
  const pinia = getActivePinia()
  if (pinia) disposePinia(pinia)
})

/**
 * Opens a bookcase in which `b` is on two shelves, in slot 1 of `tbr` and without a slot on
 * `mine`. Calls with a rule are answered from it. The others stay pending until a test answers
 * them through `server.call()`, which lets it choose the order of the responses.
 */
async function openShelf() {
  const server = fakeServer({
    'GET /shelf/settings': { ...defaultShelfSettings, sort: 'alpha' },
    'GET /shelf/books?tab=tbr': { items: [book('a', 0), book('b', 1), book('c', 2)], counts: { tbr: 3, mine: 1, read: 0 } },
    'GET /shelf/books?tab=mine': { items: [book('b', null)], counts: { tbr: 3, mine: 1, read: 0 } },
    'GET /shelves': [{ id: 'mine', name: 'Mine', count: 1 }],
    'DELETE /shelves/mine': undefined,
  })
  const shelf = useShelfStore()
  await Promise.all([shelf.loadSettings(), shelf.loadTab('tbr'), shelf.loadTab('mine'), shelf.loadCustom()])

  const places = () => Object.fromEntries((shelf.tabs.tbr ?? []).map(({ id, position }) => [id, position]))
  // `before` must be read before `place()` changes the positions. It is passed on only while the
  // order isn't manual, which is when the server may not have a layout yet.
  const move = (id: string, target: number) => {
    const before = manualSlotOrder(shelf.tabs.tbr ?? [])
    return shelf.place('tbr', id, target, swapIntoSlot(before, id, target), shelf.current.sort === 'manual' ? undefined : before)
  }
  return { server, shelf, places, move }
}

test('only the first move of a book sends the whole layout of the bookcase', async () => {
  const { server, shelf, places, move } = await openShelf()
  const moves = [move('a', 4), move('c', 1)]
  // `a` goes from slot 0 to the free slot 4. Then `c` goes from slot 2 to 1 and swaps with `b`,
  // which ends up in 2.
  expect(places()).toEqual({ a: 4, b: 2, c: 1 })
  // The order is manual before any response arrives. That is why the second move was already made
  // without a previous layout.
  expect(shelf.current.sort).toBe('manual')

  await flushPromises()
  const first = server.call('PUT /shelf/place')
  // The layout is the one from before the move, since the moved book and its slot are sent
  // separately.
  expect(first.body).toEqual({ tab: 'tbr', userBookId: 'a', slot: 4, layout: ['a', 'b', 'c'] })
  // This answer knows only the first move and has `b` in 1 and `c` in 2. The pending second move
  // has to be applied on top of it.
  first.answer({ layout: [null, 'b', 'c', null, 'a'] })
  await flushPromises()
  expect(places(), 'the later move is still visible').toEqual({ a: 4, b: 2, c: 1 })

  // The second request can only be found now, because changes to the order are sent one after the
  // other.
  const second = server.call('PUT /shelf/place')
  expect(second.body).toEqual({ tab: 'tbr', userBookId: 'c', slot: 1 })
  // The server puts `a` in slot 3 although 4 was shown. With no move pending, its layout is taken
  // over as it is.
  second.answer({ layout: [null, 'c', 'b', 'a'] })
  await Promise.all(moves)
  expect(places()).toEqual({ a: 3, b: 2, c: 1 })
})

test('the first move doesn\'t replace a manual order from another device', async () => {
  const { server, places, move } = await openShelf()
  // The rule changes after the store has loaded `alpha`, so the move still passes a previous
  // layout. `place()` asks for the settings again before sending, finds `manual` and leaves the
  // layout out.
  server.rules['GET /shelf/settings'] = { ...defaultShelfSettings, sort: 'manual' }
  const moving = move('a', 1)
  await flushPromises()
  const { body, answer } = server.call('PUT /shelf/place')
  expect(body).toEqual({ tab: 'tbr', userBookId: 'a', slot: 1 })
  answer({ layout: ['c', 'a', 'b'] })
  await moving
  expect(places()).toEqual({ a: 1, b: 2, c: 0 })
})

test('a failed move restores the positions and the sort order', async () => {
  const { server, shelf, places, move } = await openShelf()
  const moving = move('a', 2)
  // The first move requests the settings before it sends the `PUT`, so that request has to finish
  // first.
  await flushPromises()
  server.call('PUT /shelf/place').refuse('internal', 500)
  await expect(moving).rejects.toMatchObject({ code: 'internal' })
  expect([places(), shelf.current.sort]).toEqual([{ a: 0, b: 1, c: 2 }, 'alpha'])
})

test('loading a tab doesn\'t undo a pending move', async () => {
  const { server, places, shelf, move } = await openShelf()
  const tabCall = 'GET /shelf/books?tab=tbr'
  const old = server.rules[tabCall]
  // Without the rule, each load of the tab waits for an answer from the test.
  delete server.rules[tabCall]
  const moving = move('a', 2)
  const loading = [shelf.loadTab('tbr')]
  server.call(tabCall).answer(old)
  await Promise.all(loading)
  expect(places()).toEqual({ a: 2, b: 1, c: 0 })

  // This load starts before the move is saved and is answered after it. Saving calls
  // `invalidateShelves`, so the old books in the response are dropped and the tab is requested
  // once more.
  loading.push(shelf.loadTab('tbr'))
  const overtaken = server.call(tabCall)
  server.call('PUT /shelf/place').answer({ layout: ['c', 'b', 'a'] })
  await moving
  overtaken.answer(old)
  await flushPromises()
  server.call(tabCall).answer({ items: [book('a', 2), book('b', 1), book('c', 0)], counts: {} })
  await Promise.all(loading)
  expect(places()).toEqual({ a: 2, b: 1, c: 0 })
})

test('the later of two changes to the bookcase settings wins, unless it fails', async () => {
  const { server, shelf } = await openShelf()
  const changes = [shelf.patchSettings({ skin: 'cozy' }), shelf.patchSettings({ skin: 'horror' })]
  await flushPromises()
  server.call('PATCH /shelf/settings').answer({ ...defaultShelfSettings, skin: 'cozy' })
  await flushPromises()
  expect(shelf.skin).toBe('horror')
  server.call('PATCH /shelf/settings').refuse('internal', 500)
  await Promise.allSettled(changes)
  // The failed change falls back to `cozy`, which the server has saved by now, and not to the
  // `basis` skin from before both changes.
  expect(shelf.skin).toBe('cozy')
})

test('a failed change restores the server\'s settings, even if they loaded while it was pending', async () => {
  const server = fakeServer()
  const shelf = useShelfStore()
  const fail = async (change: Promise<unknown>) => {
    await flushPromises()
    server.call('PATCH /shelf/settings').refuse('internal', 500)
    await expect(change).rejects.toMatchObject({ code: 'internal' })
  }

  await fail(shelf.patchSettings({ skin: 'cozy' }))
  // A failed change must leave `null` and not the defaults, because `settings` also tells whether
  // anything has been loaded.
  expect(shelf.settings, 'the settings haven\'t been loaded').toBeNull()

  const changing = shelf.patchSettings({ skin: 'cozy' })
  const loading = shelf.loadSettings()
  // The loaded `horror` stays hidden behind the pending `cozy`, but becomes the value to return to
  // when the change fails.
  server.call('GET /shelf/settings').answer({ ...defaultShelfSettings, skin: 'horror' })
  await loading
  expect(shelf.skin).toBe('cozy')
  await fail(changing)
  expect(shelf.skin).toBe('horror')
})

test('loading settings doesn\'t undo a pending change', async () => {
  const { server, shelf } = await openShelf()
  delete server.rules['GET /shelf/settings']
  const changing = shelf.patchSettings({ skin: 'cozy' })
  const loading = shelf.loadSettings()
  const overtaken = server.call('GET /shelf/settings')
  await flushPromises()
  server.call('PATCH /shelf/settings').answer({ ...defaultShelfSettings, skin: 'cozy' })
  await changing
  // The rule must be in place before the overtaken response arrives, since that response is
  // dropped and the settings are requested again.
  server.rules['GET /shelf/settings'] = { ...defaultShelfSettings, skin: 'cozy' }
  overtaken.answer(defaultShelfSettings)
  await loading
  expect(shelf.skin).toBe('cozy')
})

test('a book removed from the library disappears from all shelves', async () => {
  const { server, shelf } = await openShelf()
  // Removing a book makes its custom shelf load again. Without a rule that request stays pending,
  // so the state before the answer can be checked.
  delete server.rules['GET /shelf/books?tab=mine']
  await bookRemoved.trigger({ userBookId: 'b', workId: null })
  // An id that is on no shelf must not lower the counts a second time.
  await bookRemoved.trigger({ userBookId: 'unknown', workId: null })
  expect([shelf.tabs.tbr?.length, shelf.tabs.mine?.length]).toEqual([2, 0])
  expect(shelf.counts).toEqual({ tbr: 2, mine: 0, read: 0 })
  expect(shelf.custom[0]?.count).toBe(0)

  server.call('GET /shelf/books?tab=mine').answer({ items: [book('first', null)], counts: { tbr: 2, mine: 1, read: 0 } })
  await flushPromises()
  expect(shelf.tabs.mine?.map(({ id }) => id), 'another reading of the work replaces the book').toEqual(['first'])

  shelf.tab = 'mine'
  await shelf.deleteCustom('mine')
  // The deleted shelf was the selected one, so the selection falls back to `read`.
  expect([shelf.tab, shelf.custom, 'mine' in shelf.tabs]).toEqual(['read', [], false])
})

test('a changed status moves the book to its shelf at once, and back if the change fails', async () => {
  const { server, shelf } = await openShelf()
  const library = useLibraryStore()
  const counts = { tbr: 3, dnf: 1, mine: 1 }
  server.rules['GET /shelf/books?tab=dnf'] = { items: [book('z', null, 'dnf')], counts }
  await shelf.loadTab('dnf')
  const shown = () => [...['tbr', 'dnf', 'mine'].map(key => shelf.tabs[key]?.map(({ id }) => id).join('')), shelf.counts]
  // `b` moves from `tbr` to `dnf`, so the counts go from 3 to 2 and from 1 to 2. `mine` keeps it,
  // because custom shelves hold books of every status.
  const expected = ['ac', 'bz', 'b', { tbr: 2, dnf: 2, mine: 1 }]

  const changing = library.patch('b', { status: 'dnf' })
  expect(shown()).toEqual(expected)
  await shelf.loadTab('dnf')
  expect(shown(), 'a response without the change doesn\'t undo it').toEqual(expected)
  server.call('PATCH /library/b').refuse('internal', 500)
  await expect(changing).rejects.toMatchObject({ code: 'internal' })
  expect(shown()).toEqual(['abc', 'z', 'b', counts])

  server.rules['GET /library/other'] = book('other', null)
  await library.get('other')
  expect(shown(), 'loading an existing book doesn\'t change the shelves').toEqual(['abc', 'z', 'b', counts])
  server.rules['POST /library'] = book('new', null)
  await library.add('work-new', 'tbr')
  // An added book, unlike a merely loaded one, goes to the front of its shelf and raises the count
  // from 3 to 4.
  expect(shown()).toEqual(['newabc', 'z', 'b', { ...counts, tbr: 4 }])
})

test('updates the number of books on each shelf when another device changes a status', async () => {
  const { server, shelf } = await openShelf()
  const counts = { tbr: 2, read: 1, mine: 1 }
  server.rules['GET /shelf/books?tab=mine'] = { items: [book('b', null)], counts }
  server.rules['GET /shelf/books?tab=tbr'] = { items: [book('b', 1), book('c', 2)], counts }
  await shelf.loadTab('mine')
  await flushPromises()
  // Only `mine` was loaded, but its response also carries the counts of the other shelves. `tbr`
  // is down from three books to `b` and `c` as well.
  expect([shelf.counts, shelf.tabs.tbr?.length]).toEqual([counts, 2])

  server.rules['GET /library/a'] = book('a', null, 'read')
  await useLibraryStore().get('a', true)
  // The counts already include the new status of `a`. Loading the book itself must not count the
  // change again.
  expect(shelf.counts).toEqual(counts)
})

test('reloads all shelves after an import, and keeps their books until then', async () => {
  const { server, shelf } = await openShelf()
  const counts = { tbr: 4, mine: 1, beach: 1 }
  delete server.rules['GET /shelf/books?tab=tbr']
  delete server.rules['GET /shelf/books?tab=mine']
  server.rules['GET /shelves'] = [{ id: 'mine', name: 'Mine', count: 1 }, { id: 'beach', name: 'Beach', count: 1 }]
  await booksImported.trigger()
  const shown = () => ['tbr', 'mine'].map(key => shelf.tabs[key]?.map(({ id }) => id).join(''))
  expect(shown()).toEqual(['abc', 'b'])

  // A shelf that fails to load keeps its former books and doesn't stop the other one from being
  // updated.
  server.call('GET /shelf/books?tab=mine').dropConnection()
  server.call('GET /shelf/books?tab=tbr').answer({ items: ['a', 'b', 'c', 'd'].map(id => book(id, null)), counts })
  await flushPromises()
  expect([shown(), shelf.custom.map(({ name }) => name)]).toEqual([['abcd', 'b'], ['Mine', 'Beach']])
})

test('removes a shelf that was deleted on another device', async () => {
  const { server, shelf } = await openShelf()
  shelf.tab = 'mine'
  delete server.rules['GET /shelf/books?tab=mine']
  const loading = shelf.loadTab('mine')
  server.call('GET /shelf/books?tab=mine').refuse('not_found', 404)
  // The caller still gets the error, although the store has handled it by removing the shelf.
  await expect(loading).rejects.toMatchObject({ code: 'not_found' })
  expect([shelf.tab, shelf.custom, 'mine' in shelf.tabs]).toEqual(['read', [], false])
})

test('clears the bookcase when the reader changes, except for the selected period', async () => {
  localStorage.setItem('ruvo.shelfPeriod', 'decade')
  const { shelf } = await openShelf()
  shelf.initPeriod()
  // `decade` isn't one of the `shelfPeriods`, so the stored text is ignored in favour of
  // `quarter`.
  expect(shelf.period).toBe('quarter')
  shelf.setPeriod('all')
  shelf.initPeriod()
  expect(shelf.period).toBe('all')

  await readerChanged.trigger()
  expect(shelf.$state).toEqual({
    settings: null, customLoaded: false, tab: 'read', period: 'quarter', periodLoaded: false,
  })
  expect([shelf.tabs, shelf.counts, shelf.custom]).toEqual([{}, {}, []])
  shelf.initPeriod()
  // The event resets the period only in memory. `periodLoaded` is false again, so `initPeriod()`
  // reads the stored `all`.
  expect(shelf.period).toBe('all')
})

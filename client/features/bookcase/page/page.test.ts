// @vitest-environment happy-dom
import { flushPromises, mount } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, test } from 'vitest'
import { ref } from 'vue'
import type { UserBook } from '@contract/records'
import { defaultShelfSettings, useShelfStore } from '@/stores/bookcase'
import { useUiStore } from '@/stores/ui'
import { fakeServer } from '@/testing/fakeServer'
import { usePlacing } from './usePlacing'
import { useShelfCases } from './useShelfCases'
import { useShelfLoads } from './useShelfLoads'
import { useShelfSheet } from './useShelfSheet'

// Each test gets its own stores, so toasts, sorting and the online flag don't carry over. The
// composables also need an active Pinia, since most tests call them outside a component.
beforeEach(() => setActivePinia(createPinia()))

/**
 * The title equals the id, and both timestamps fall on the day of `finishedOn`, so all dates agree
 * on the order. A `position` of null stands for a book without a manual position. Only some fields
 * are filled in, which is why the cast goes through `unknown`.
 */
const book = (id: string, position: number | null, finishedOn: string) => ({
  id, position, finishedOn, status: 'read', rating: null, genres: [], coverColor: null,
  createdAt: `${finishedOn}T12:00:00Z`, updatedAt: `${finishedOn}T12:00:00Z`, book: { title: id, authors: [] },
}) as unknown as UserBook

const shelfOf = (...books: UserBook[]) => ({ items: books, counts: {} })

test('undoing the first move restores the earlier manual order and the chosen sorting', async () => {
  // Requests with a rule get their answer from it. PUT and PATCH have no rule here, so they stay
  // open until the test calls `answer` or `refuse`, which allows checks of the state in between.
  const server = fakeServer({
    'GET /shelf/settings': defaultShelfSettings,
    'GET /shelf/books?tab=read':
      shelfOf(book('old', 0, '2026-01-01'), book('mid', 1, '2026-01-02'), book('new', 2, '2026-01-03')),
  })
  const shelf = useShelfStore()
  await shelf.loadTab('read')
  const tab = ref('read')
  const shelfCases = useShelfCases(tab, ref('all'))
  const { moveOneStep, moveStatus } = usePlacing(tab, shelfCases, ref(0))
  // Reads the first case only, which has room for the few books used here.
  const shown = () => shelfCases.pages.value[0]?.books.map(placed => placed.book.id).join(' ')
  expect(shown()).toBe('new mid old')

  // `all` keeps the order of the response, so index 2 is "new", although sorting by date shows it
  // first.
  const moved = shelfCases.all.value[2] as UserBook
  moveOneStep(moved, 'right')
  // Checked before any request has been answered: the move shows at once, and it switches the
  // sorting from date to manual.
  expect([shown(), shelf.current.sort]).toEqual(['mid new old', 'manual'])
  await flushPromises()
  // The body carries the order shown before the move, "new mid old", because the stored positions
  // (old 0, mid 1, new 2) differ from it. Slot 1 counts from zero within that layout.
  expect(server.call('PUT /shelf/place').body).toMatchObject({ slot: 1, layout: ['new', 'mid', 'old'] })
  server.call('PUT /shelf/place').answer({ layout: ['mid', 'new', 'old'] })
  await flushPromises()

  // These positions match the layout that the server has just confirmed: mid 0, new 1, old 2. The
  // undo therefore finds the shelf as the move left it.
  const movedBooks = [book('old', 2, '2026-01-01'), book('mid', 0, '2026-01-02'), book('new', 1, '2026-01-03')]
  server.rules['GET /shelf/books?tab=read'] = shelfOf(...movedBooks)
  useUiStore().toasts.at(-1)?.action?.run()
  await flushPromises()
  expect([shown(), shelf.current.sort]).toEqual(['new mid old', 'date'])
  // The undo sends the manual order from before the first move, "old mid new", in which "new" has
  // slot 2. This differs from the order on screen, which follows the date again.
  expect(server.call('PUT /shelf/place').body).toMatchObject({ userBookId: 'new', slot: 2, layout: ['old', 'mid', 'new'] })
  server.call('PUT /shelf/place').answer({ layout: ['old', 'mid', 'new'] })
  await flushPromises()
  server.call('PATCH /shelf/settings').answer({ ...shelf.current, sort: 'date' })
  await flushPromises()
  // The list is still in response order (old, mid, new), so 0, 1, 2 are the original positions.
  expect(shelf.tabs.read?.map(({ position }) => position)).toEqual([0, 1, 2])

  // The second move fails. The new order and the message appear first, and the refusal must take
  // back both.
  moveOneStep(moved, 'right')
  expect(moveStatus.value).not.toBe('')
  await flushPromises()
  server.call('PUT /shelf/place').refuse('server_error', 500)
  await flushPromises()
  expect([shown(), moveStatus.value], 'order and message after a failed move').toEqual(['new mid old', ''])
})

test('undoing the first move keeps a later move of another device', async () => {
  const server = fakeServer({
    'GET /shelf/settings': defaultShelfSettings,
    'GET /shelf/books?tab=read': shelfOf(book('old', 0, '2026-01-01'), book('new', 1, '2026-01-02')),
  })
  const shelf = useShelfStore()
  await shelf.loadTab('read')
  const tab = ref('read')
  const shelfCases = useShelfCases(tab, ref('all'))
  usePlacing(tab, shelfCases, ref(0)).moveOneStep(shelfCases.all.value[1] as UserBook, 'right')
  await flushPromises()
  server.call('PUT /shelf/place').answer({ layout: ['old', 'new'] })
  await flushPromises()

  // "new" is still at 1, where the move left it, but "old" went from 0 to 4 in the meantime.
  // Restoring the whole earlier order would overwrite that change.
  server.rules['GET /shelf/books?tab=read'] = shelfOf(book('old', 4, '2026-01-01'), book('new', 1, '2026-01-02'))
  useUiStore().toasts.at(-1)?.action?.run()
  await flushPromises()
  // The sorting is still reset, even though the positions stay as the other device left them.
  server.call('PATCH /shelf/settings').answer(defaultShelfSettings)
  await flushPromises()
  expect(shelf.tabs.read?.map(({ position }) => position)).toEqual([4, 1])
})

test('a move and its undo keep the moves of another device', async () => {
  // The sorting is manual from the start, so a move changes one book within an existing order, and
  // its undo has no sorting to restore.
  const server = fakeServer({
    'GET /shelf/settings': { ...defaultShelfSettings, sort: 'manual' },
    'GET /shelf/books?tab=read':
      shelfOf(book('a', 0, '2026-01-01'), book('b', 1, '2026-01-02'), book('never moved', null, '2026-01-03')),
  })
  const shelf = useShelfStore()
  await Promise.all([shelf.loadSettings(), shelf.loadTab('read')])
  const tab = ref('read')
  const shelfCases = useShelfCases(tab, ref('all'))
  usePlacing(tab, shelfCases, ref(0)).moveOneStep(shelfCases.all.value[0] as UserBook, 'right')
  await flushPromises()
  // Without a layout, the server moves only this book.
  expect(server.call('PUT /shelf/place').body).toEqual({ tab: 'read', userBookId: 'a', slot: 1 })
  server.call('PUT /shelf/place').answer({ layout: ['b', 'a', 'never moved'] })
  await flushPromises()

  // Slot 1 for "a" is where the move put it, and any other slot means that another device has
  // moved it since. "never moved" now has position 4, which must survive the undo.
  const loadedShelf = (slotOfA: number) =>
    shelfOf(book('a', slotOfA, '2026-01-01'), book('b', 0, '2026-01-02'), book('never moved', 4, '2026-01-03'))
  // Kept in a variable, so that the same undo can run against two different states of the server.
  const undo = useUiStore().toasts.at(-1)?.action?.run
  server.rules['GET /shelf/books?tab=read'] = loadedShelf(3)
  undo?.()
  await flushPromises()
  // "a" is at 3 instead of 1, so the undo leaves the reloaded positions alone.
  expect(shelf.tabs.read?.map(({ position }) => position), 'after another device moved the same book').toEqual([3, 0, 4])

  server.rules['GET /shelf/books?tab=read'] = loadedShelf(1)
  undo?.()
  await flushPromises()
  expect(server.call('PUT /shelf/place').body).toEqual({ tab: 'read', userBookId: 'a', slot: 0 })
  // "a" goes back from 1 to 0 and "b" makes room by going from 0 to 1, while the 4 from the other
  // device stays.
  expect(shelf.tabs.read?.map(({ position }) => position)).toEqual([0, 1, 4])
})

test('a shelf that fails to load doesn\'t affect the others', async () => {
  // "tbr" and "reading" have no rule, so their requests don't end by themselves.
  const server = fakeServer({ 'GET /shelves': [], 'GET /shelf/settings': {}, 'GET /shelf/books?tab=read': shelfOf() })
  const tab = ref('tbr')
  // Mounted in a component that renders nothing, which gives the composable a component to live
  // in. Refs are unwrapped on `vm`, so `state` compares plain booleans.
  const { vm } = mount({ setup: () => useShelfLoads(tab), render: () => null })
  const state = () => [vm.loading, vm.loadFailed]
  expect(state()).toEqual([true, false])
  server.call('GET /shelf/books?tab=tbr').dropConnection()
  await flushPromises()
  expect([state(), useUiStore().toasts.length]).toEqual([[false, true], 1])

  tab.value = 'reading'
  // Checked without waiting: the failure of "tbr" must not show for the newly chosen shelf, not
  // even briefly.
  expect(state()).toEqual([true, false])
  tab.value = 'read'
  await flushPromises()
  server.calls.find(({ name }) => name.endsWith('=reading'))?.dropConnection()
  await flushPromises()
  // The only toast is still the one from "tbr", and "read" counts as loaded although it has no
  // books.
  expect([state(), useUiStore().toasts.length]).toEqual([[false, false], 1])
})

test('a shelf can be saved only after its own books have loaded', async () => {
  const rules = Object.fromEntries(['read', 'reading', 'tbr', 'dnf'].map(tab => [`GET /shelf/books?tab=${tab}`, shelfOf()]))
  const server = fakeServer(rules)
  const { open, chosenIds, booksLoaded } = useShelfSheet(() => {})
  // Neither call is awaited, so the second shelf is opened while the books of the first are still
  // loading.
  void open({ id: 'first', name: 'First', count: 1 })
  void open({ id: 'second', name: 'Second', count: 1 })
  await flushPromises()
  server.call('GET /shelf/books?tab=first').answer(shelfOf(book('a', null, '2026-01-01')))
  await flushPromises()
  // The late answer for "first" must neither select "a" nor mark the sheet as loaded, or saving
  // could write the books of one shelf to the other.
  expect([booksLoaded.value, [...chosenIds.value]]).toEqual([false, []])
  server.call('GET /shelf/books?tab=second').answer(shelfOf(book('b', null, '2026-01-01')))
  await flushPromises()
  expect([booksLoaded.value, [...chosenIds.value]]).toEqual([true, ['b']])
})

test('the sheet for a new shelf keeps the typed name when it reloads its books after an outage', async () => {
  const rules = Object.fromEntries(['reading', 'tbr', 'dnf'].map(tab => [`GET /shelf/books?tab=${tab}`, shelfOf()]))
  const server = fakeServer(rules)
  const { open, name, candidates } = useShelfSheet(() => {})
  void open(null)
  // Typed while the books are still loading, so the later reload must not reset the form.
  name.value = 'Winter'
  server.call('GET /shelf/books?tab=read').dropConnection()
  useUiStore().online = false
  await flushPromises()
  server.rules['GET /shelf/books?tab=read'] = shelfOf(book('a', null, '2026-01-01'))
  // Coming back online is what starts the reload, without another call of `open`.
  useUiStore().online = true
  await flushPromises()
  expect([name.value, candidates.value.map(({ id }) => id)]).toEqual(['Winter', ['a']])
})

test('saving a shelf keeps the changes that another device has made to it', async () => {
  const [a, b, c, d] = ['a', 'b', 'c', 'd'].map(id => book(id, null, '2026-01-01')) as [UserBook, UserBook, UserBook, UserBook]
  const rules = Object.fromEntries(['reading', 'tbr', 'dnf'].map(tab => [`GET /shelf/books?tab=${tab}`, shelfOf()]))
  const server = fakeServer({ ...rules, 'GET /shelf/books?tab=read': shelfOf(a, b, c, d), 'GET /shelf/books?tab=mine': shelfOf(a, b) })
  const { open, toggle, save } = useShelfSheet(() => {})
  // Awaited, since the toggles are relative to the books that the shelf had when it was opened.
  await open({ id: 'mine', name: 'Mine', count: 2 })
  toggle('b')
  toggle('c')
  // The reader removed "b" and added "c", while the other device removed "a" and added "d".
  // Applying the reader's two changes to the server's "b, d" gives "d, c".
  server.rules['GET /shelf/books?tab=mine'] = shelfOf(b, d)
  void save()
  // Opening another shelf during a save must not redirect the save, so the request below still
  // goes to "mine".
  void open({ id: 'next', name: 'Opened too early', count: 0 })
  await flushPromises()
  expect(server.call('PUT /shelves/mine/books').body).toEqual({ userBookIds: ['d', 'c'] })
})

test('a shelf that another device has deleted can be created again', async () => {
  const [a, b] = ['a', 'b'].map(id => book(id, null, '2026-01-01')) as [UserBook, UserBook]
  const rules = Object.fromEntries(['reading', 'tbr', 'dnf', 'old'].map(tab => [`GET /shelf/books?tab=${tab}`, shelfOf()]))
  const old = { id: 'old', name: 'Summer', count: 0 }
  const server = fakeServer({ ...rules, 'GET /shelf/books?tab=read': shelfOf(a, b), 'GET /shelves': [old] })
  await useShelfStore().loadCustom()
  server.rules['GET /shelves'] = []
  const { open, toggle, save, isOpen, editedShelf } = useShelfSheet(() => {})
  await open(old)
  toggle('a')
  toggle('b')
  void save()
  await flushPromises()
  server.call('PUT /shelves/old/books').refuse('not_found', 404)
  await flushPromises()
  // The sheet stays open with its content but no longer edits an existing shelf, so the next save
  // creates one.
  expect([isOpen.value, editedShelf.value, useShelfStore().custom]).toEqual([true, null, []])

  server.rules['GET /shelf/books?tab=read'] = shelfOf(a)
  void save()
  // The first POST leaves together with `save`, before the sheet can know that "b" is gone. After
  // the refusal, the books are loaded again and a second POST sends only "a".
  server.call('POST /shelves').refuse('not_found', 404)
  await flushPromises()
  expect(server.call('POST /shelves').body).toMatchObject({ name: 'Summer', userBookIds: ['a'] })
})

test('a response closes only the sheet that sent the request', async () => {
  const rules = Object.fromEntries(['read', 'reading', 'tbr', 'dnf'].map(tab => [`GET /shelf/books?tab=${tab}`, shelfOf()]))
  const server = fakeServer(rules)
  const { open, close, save, isOpen, name, busy } = useShelfSheet(() => {})
  void open(null)
  name.value = 'Summer'
  void save()
  close()
  void open(null)
  name.value = 'Winter'
  // The request for "Summer" is still open, but it belongs to the closed sheet and must not block
  // the new one.
  expect(busy.value).toBe(false)
  server.call('POST /shelves').answer({ id: 'summer', name: 'Summer', count: 0 })
  await flushPromises()
  expect([isOpen.value, name.value]).toEqual([true, 'Winter'])
})

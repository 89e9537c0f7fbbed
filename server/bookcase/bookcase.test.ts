/*
 * Checks the bookcase through its HTTP routes: the books of each tab, moving books between slots,
 * custom shelves and their visibility. Before each test the clock is fixed and the reader `ada` is
 * created; books are added straight to the database. The placing tests write a layout as text,
 * with a letter for each book and a dash for an empty slot.
 */
import { beforeEach, describe, expect, test } from 'vitest'
import type { CustomShelf, ShelfLayout, ShelfPrivacy, ShelfTabBooks } from '@contract/records'
import { manualSlotOrder, swapIntoSlot } from '@contract/shelfLayout'
import { addBook, setClock, useServer, type TestReader } from '../testing'

const server = useServer()
let ada: TestReader

beforeEach(async () => {
  setClock('2025-03-10T12:00:00Z')
  ada = await server.reader('ada')
})

const loadTab = (key: string) => ada.get<ShelfTabBooks>(`/shelf/books?tab=${key}`)
const loadTitles = async (key: string) => (await loadTab(key)).items.map(({ book }) => book.title)
const addBookTitled = (title: string, columns = {}) => addBook(server.db, ada, { title, ...columns })

test('lists the books of a tab by latest change, with paused ones among those being read', async () => {
  // The minute has to be a single digit, since the zero before it is fixed.
  const changedAt = (minute: number) => ({ updatedAt: new Date(`2025-03-01T12:0${minute}:00Z`) })
  const first = await addBookTitled('First', changedAt(1))
  await addBookTitled('Undated', { ...changedAt(2), finishedOn: null })
  await addBookTitled('Again', { ...changedAt(3), rereadIndex: 1 })
  await addBookTitled('Paused', { ...changedAt(4), status: 'paused' })
  await addBookTitled('Open', { ...changedAt(5), status: 'reading' })
  const customShelf = await ada.post<CustomShelf>('/shelves', { name: ' By the sea ', userBookIds: [first] })
  expect(customShelf).toMatchObject({ name: 'By the sea', count: 1 })
  // Neither a missing finish date nor being a reread affects the order: the minutes 3, 2 and 1 do.
  expect(await loadTitles('read')).toEqual(['Again', 'Undated', 'First'])
  expect(await loadTitles('reading')).toEqual(['Open', 'Paused'])
  expect(await loadTitles(customShelf.id)).toEqual(['First'])
  // An empty tab still reports the counts of all tabs, and the paused book is included in the 2
  // for `reading`.
  expect((await loadTab('dnf'))).toEqual({ items: [], counts: { read: 3, reading: 2, tbr: 0, dnf: 0, [customShelf.id]: 1 } })

  const stranger = await server.reader('eve')
  // `paused` is a status but not a tab, and the shelf belongs to somebody else. Both get the same
  // answer.
  for (const unknown of ['paused', customShelf.id]) expect(await stranger.errorCode('GET', `/shelf/books?tab=${unknown}`)).toBe('not_found')
})

describe('placing a book', () => {
  const ids = new Map<string, string>()
  beforeEach(async () => {
    for (const name of ['A', 'B', 'C']) ids.set(name, await addBookTitled(name))
  })
  // A character without a known book becomes null, which is how a dash turns into an empty slot.
  // `toText` does the reverse.
  const toLayout = (text: string): ShelfLayout => [...text].map(name => ids.get(name) ?? null)
  const toText = (layout: ShelfLayout) =>
    layout.map(id => [...ids].find(([, each]) => each === id)?.[0] ?? '-').join('')
  const moveToSlot = async (name: string, slot: number, before?: string) => {
    // Without `before` the request has no layout, so the server has to start from what it has
    // stored.
    const placing = { tab: 'read', userBookId: ids.get(name), slot, layout: before && toLayout(before) }
    return toText((await ada.put<{ layout: ShelfLayout }>('/shelf/place', placing)).layout)
  }

  // A move swaps the book with whatever is in the slot, even if that is nothing: A to slot 2 of
  // `AB-C` leaves slot 0 empty. Empty slots at the end are cut, hence `ABC` in the sixth row. In
  // the last row C is missing from the layout, so it is first appended as `A-BC` and then swapped
  // with A.
  test.each([
    ['AB-C', 'A', 1, 'BA-C'],
    ['AB-C', 'A', 2, '-BAC'],
    ['AB-C', 'C', 0, 'CB-A'],
    ['AB-C', 'C', 6, 'AB----C'],
    ['ABC', 'C', 2, 'ABC'],
    ['AB-C', 'C', 2, 'ABC'],
    ['A-B', 'C', 0, 'C-BA'],
  ])('in %s, moving %s to slot %i results in %s', async (before, name, slot, after) => {
    expect(await moveToSlot(name, slot, before)).toBe(after)
    const { items } = await loadTab('read')
    // Compares the stored positions as well, so `BA-C` expects A at 1, B at 0 and C at 3. Both
    // sides are sorted because the tab lists its books in another order.
    expect(items.map(({ id, position }) => [toText([id]), position]).sort())
      .toEqual([...after].flatMap((each, slot) => each === '-' ? [] : [[each, slot]]).sort())
  })

  test('continues from the stored layout of the tab, and switches to manual sorting', async () => {
    await moveToSlot('C', 4, 'AB-C')
    // The first move stored `AB--C`, and swapping A with B in it gives `BA--C`.
    expect(await moveToSlot('A', 1)).toBe('BA--C')
    expect(await ada.get('/shelf/settings')).toMatchObject({ sort: 'manual' })
    expect(await ada.patch('/shelf/settings', { sort: 'stars', skin: 'cozy' })).toEqual({
      sort: 'stars', caseOrder: 'newest', display: 'spines', showStats: true, showDecor: true, skin: 'cozy',
    })
    const { id } = await ada.post<CustomShelf>('/shelves', { name: 'Mine', userBookIds: toLayout('AB') })
    // Places belong to a tab: A and B have slots in `read` but none on the new shelf.
    expect((await loadTab(id)).items.map(({ position }) => position)).toEqual([null, null])
    expect(await moveToSlot('B', 0)).toBe('BA--C')
  })

  test('puts books that were never moved into the slots in which the client shows them', async () => {
    const moveAndCompare = async (name: string, slot: number) => {
      // The expected layout comes from the same contract functions that `moveBookToSlot` uses,
      // applied to the books as the API lists them.
      const shownLayout = manualSlotOrder((await loadTab('read')).items)
      const newLayout = swapIntoSlot(shownLayout, ids.get(name) ?? '', slot).map(book => book?.id ?? null)
      expect(await moveToSlot(name, slot)).toBe(toText(newLayout))
    }
    await moveAndCompare('A', 4)
    // By now A, B and C have stored places while these three have none. Their creation days differ
    // from the order in which they are added, so the two orders can't be confused.
    for (const [name, day] of [['D', '2025-03-03'], ['E', '2025-03-01'], ['F', '2025-03-02']] as const) {
      ids.set(name, await addBookTitled(name, { createdAt: new Date(day) }))
    }
    await moveAndCompare('E', 1)
  })

  test('rejects a book from another tab, and a layout that contains a book twice', async () => {
    const open = await addBookTitled('Open', { status: 'reading' })
    const errorOfPlacing = (userBookId = open, layout: ShelfLayout = []) =>
      ada.errorCode('PUT', '/shelf/place', { tab: 'read', userBookId, slot: 0, layout })
    // The book is being read, so the tab `read` doesn't contain it.
    expect(await errorOfPlacing()).toBe('not_found')
    expect(await errorOfPlacing(ids.get('A'), toLayout('AA'))).toBe('invalid_body')
  })
})

test('replaces the books on a custom shelf, and keeps them in the library when the shelf is deleted', async () => {
  const [a, b, c] = [await addBookTitled('A'), await addBookTitled('B'), await addBookTitled('C')]
  const { id } = await ada.post<CustomShelf>('/shelves', { name: 'Mine', userBookIds: [a, b] })
  await ada.put('/shelf/place', { tab: id, userBookId: b, slot: 5, layout: [a, b] })
  await ada.put(`/shelves/${id}/books`, { userBookIds: [c, b] })
  const { items } = await loadTab(id)
  // B stays on the shelf and keeps its slot 5, while C is new there and has no position yet.
  expect(items.map(({ book, position }) => [book.title, position]).sort()).toEqual([['B', 5], ['C', null]])

  const foreign = await addBook(server.db, await server.reader('eve'))
  expect(await ada.errorCode('PUT', `/shelves/${id}/books`, { userBookIds: [a, foreign] })).toBe('not_found')
  // The foreign book made the whole request fail: A wasn't added either, so the count is still 2.
  expect(await ada.get('/shelves')).toEqual([{ id, name: 'Mine', count: 2 }])
  await ada.delete(`/shelves/${id}`)
  expect([await ada.get('/shelves'), (await loadTitles('read')).length]).toEqual([[], 3])
})

test('a shelf has the visibility of the bookcase unless it has its own', async () => {
  const a = await addBookTitled('A')
  await ada.put(`/library/${a}/private`, { private: true })
  const { id } = await ada.post<CustomShelf>('/shelves', { name: 'Mine', userBookIds: [a] })
  // Writes a shelf's own level as it is, and one taken over from the bookcase in parentheses. The
  // built-in shelves come first, with `tbr` at index 2, then the custom ones.
  const levels = ({ builtin, custom }: ShelfPrivacy) => [...builtin, ...custom].map(({ level, effective }) => level ?? `(${effective})`)
  await ada.put('/privacy/shelves', { shelf: 'tbr', id: null, level: 'private' })
  await ada.put('/privacy/shelves', { shelf: 'custom', id, level: 'everyone' })
  await ada.patch('/me/privacy', { shelvesVisibility: 'private' })
  const privacy = await ada.get<ShelfPrivacy>('/privacy/shelves')
  expect(privacy).toMatchObject({ default: 'private', privateBooks: { count: 1, books: [{ title: 'A' }] } })
  expect(levels(privacy)).toEqual(['(private)', '(private)', 'private', '(private)', 'everyone'])
  expect(levels(await ada.put('/privacy/shelves', { shelf: 'tbr', id: null, level: null }))[2]).toBe('(private)')
  // The id exists but is that of a book, not of a shelf.
  expect(await ada.errorCode('PUT', '/privacy/shelves', { shelf: 'custom', id: a, level: null })).toBe('not_found')
})

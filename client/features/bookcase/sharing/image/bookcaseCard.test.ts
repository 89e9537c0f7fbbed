// @vitest-environment happy-dom
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { ShelfSort } from '@contract/keys'
import type { UserBook } from '@contract/records'
import { shareFormats, type ShareFormat } from '@/components/share/engine/formats'
import { defaultShelfSettings } from '@/stores/bookcase'
import { fakeServer } from '@/testing/fakeServer'
import { layoutCases } from './cardLayout'
import { casesToShare, type CaseChoice } from './sharedCases'
import { useBookcaseImage } from './useBookcaseImage'

// Stands in for the router, which `useBookcaseImage` reads through `useRoute`. The empty query
// makes it fall back to the tab of the store and to case 0.
vi.mock('vue-router', () => ({ useRoute: () => ({ query: {} }) }))

// Pins the exact layout: one column for a single case, two for up to four, and three from five on.
// Both `square` rows with 1 and 2 cases give 344 x 555, because the height limits them, not the
// number of columns.
test.each<[ShareFormat, number, string]>([
  ['story', 1, '864 x 1395'], ['post', 1, '511 x 825'], ['square', 1, '344 x 555'],
  ['story', 2, '449 x 725'], ['square', 2, '344 x 555'], ['post', 4, '243 x 392'],
  ['story', 6, '286 x 462'], ['square', 5, '159 x 257'], ['post', 9, '154 x 248'],
])('an image in the %s format with %i cases draws each case %s pixels large', (format, count, expected) => {
  const places = layoutCases(format, count)
  // Without any places, the width of 0 makes the comparison fail with a readable size instead of
  // an exception.
  const { width } = places[0] ?? { width: 0 }
  expect(`${Math.round(width)} x ${Math.round(width * 1130 / 700)}`).toBe(expected)
  expect(places).toHaveLength(count)
  // The margin is 14 of 214 units, so about 70.7 pixels in an image 1080 pixels wide. The limits
  // 70 and 1010 check it on both sides.
  expect(Math.min(...places.map(({ x }) => x))).toBeGreaterThan(70)
  expect(Math.max(...places.map(({ x }) => x + width))).toBeLessThan(1010)
})

// With three columns, 334 cases need 112 rows, whose 111 gaps of 8 units alone take 888 units,
// over four times the width of the image. The case width becomes negative, so `chooseGrid` must
// switch to its dense grid with narrow gaps.
test.each<ShareFormat>(['story', 'post', 'square'])('hundreds of cases fit into the %s format', format => {
  const places = layoutCases(format, 334)
  const { width, y } = places.at(-1) ?? { width: 0, y: 0 }
  expect(width).toBeGreaterThan(20)
  expect(y + width * 1130 / 700).toBeLessThan(shareFormats[format].height - 300)
  expect(Math.max(...places.map(({ x }) => x + width))).toBeLessThan(1010)
})

// Five cases make rows of three and two, so the cases at index 3 and 4 must start at the same x as
// those at 0 and 1.
test('an incomplete last row of cases is left-aligned', () => {
  const places = layoutCases('square', 5)
  expect(places.slice(3).map(({ x }) => x)).toEqual(places.slice(0, 2).map(({ x }) => x))
})

// Months count from 0, so this is 20 May 2026, and the current quarter starts in April. The
// finishing dates in `books` depend on it.
beforeEach(() => { vi.useFakeTimers({ now: new Date(2026, 4, 20) }) })
afterEach(() => { vi.useRealTimers() })

/** 40 books, every second of them finished in this quarter, arranged one after the other. */
const books = Array.from({ length: 40 }, (_, place) => ({
  id: `b${place}`, status: 'read', position: place, finishedOn: place % 2 ? '2026-04-02' : '2026-01-02', updatedAt: '',
  book: { title: '' },
}) as unknown as UserBook)

const choose = (sort: ShelfSort, packed: boolean, caseOrder: 'newest' | 'oldest' = 'newest'): CaseChoice => ({
  tab: 'read', period: 'quarter', settings: { sort, caseOrder, showDecor: true }, skin: 'basis', locale: 'en', packed,
})
const sizes = (choice: CaseChoice) => casesToShare(books, choice).cases.map(page => page.books.length)

test('the image of a manually arranged bookcase can keep or close the gaps left by books from other periods', () => {
  // The 20 books of this quarter have odd positions. Sorted by date, they fill a case of 15 and
  // leave 5. With gaps, positions 0 to 14 hold 7 of them, 15 to 29 hold 8, and 30 to 39 hold 5.
  expect(sizes(choose('date', false))).toEqual([15, 5])
  expect(sizes(choose('manual', false))).toEqual([7, 8, 5])
  expect(sizes(choose('manual', true))).toEqual([15, 5])
})

test('the image skips cases without books from the chosen period', () => {
  const thisQuarter = books.filter(({ position }) => position === 0 || Number(position) >= 30)
    .map(book => ({ ...book, finishedOn: '2026-04-02' }))
  // Only positions 0 and 30 to 39 are filled, so case 1 is empty and left out. Asking for it gives
  // the next case, at index 1 in the image, and so does asking for case 3, which is past the end.
  const { cases, indexInImage } = casesToShare(thisQuarter, choose('manual', false))
  expect(cases.map(({ index, books }) => [index, books.length])).toEqual([[0, 1], [2, 10]])
  expect([0, 1, 2, 3].map(indexInImage)).toEqual([0, 1, 1, 1])
})

test('closing the gaps keeps the first book of the open case in the image', () => {
  const { cases, indexInImage } = casesToShare(books, choose('manual', true, 'oldest'))
  // Case 1 starts with b15, the eighth shared book, which moves to the first case. Case 2 starts
  // with b31, the sixteenth, which moves to the second. Case 7 has no first book and falls back to
  // 0.
  expect([0, 1, 2, 7].map(indexInImage)).toEqual([0, 0, 1, 0])
  expect(cases[0]?.books[0]?.book.id).toBe('b1')
})

test('the image shows its last case if the requested case doesn\'t exist', () => {
  expect(casesToShare(books, choose('date', false)).indexInImage(7)).toBe(1)
  // Even without books there must be one case, as the fallback to the last case would otherwise
  // give -1.
  expect(casesToShare([], choose('date', false)).indexInImage(3)).toBe(0)
})

test.each([
  ['marked private', false, { private: true }],
  ['marked private, with closed gaps', true, { private: true }],
  ['on a private shelf', false, { shareable: false }],
])('the image leaves out a book that is %s', (_, packed, hidden) => {
  // Skips b0, which is outside the quarter anyway, and hides b1, which is inside it. This leaves
  // 19 of the 20 books.
  const [, secret, ...others] = books
  const shown = casesToShare([{ ...secret, ...hidden } as UserBook, ...others], choose('manual', packed))
  const ids = shown.cases.flatMap(page => page.books).map(({ book }) => book.id)
  expect([ids.length, ids.includes('b1')]).toEqual([19, false])
})

test('the image of one case counts the books of all cases that may be shared', async () => {
  setActivePinia(createPinia())
  const [, secret, ...others] = books
  fakeServer({
    'GET /shelf/settings': defaultShelfSettings,
    'GET /shelf/books?tab=read': { items: [{ ...secret, private: true }, ...others], counts: {} },
  })
  const { card } = useBookcaseImage()
  // The card is null until the settings and books have loaded, so the test has to wait for the
  // figure. The 19 books fill two cases, but only the first, with 15 books, is in the image.
  await vi.waitFor(() => expect(card.value?.figures[0]?.value).toBe('19'))
  expect(card.value?.pages.map(({ books }) => books.length)).toEqual([15])
})

/*
 * Checks the path of books from a shelf to its bookcase: filtering by period, sorting,
 * distribution over cases, and the dates and totals shown with them. The helpers build minimal
 * books and reduce results to short strings of ids, so that an expectation shows the order at a
 * glance. Several tests feed the output of one step into the next, since splitting relies on the
 * order that sorting leaves behind.
 */
import { expect, test } from 'vitest'
import type { ShelfSort } from '@contract/keys'
import type { UserBook } from '@contract/records'
import { buildCases, caseDateLabel, casesToLayout, shelfTotals, splitIntoCases, type CasePage } from './bookcaseCases'
import { filterByPeriod, periodStart } from './shelfPeriods'
import { sortShelfBooks } from './shelfSorting'

/**
 * All books share the same timestamps unless a test overrides them, so ties are broken only where
 * a test intends it. A `book` in the fields replaces the whole nested object, including its title.
 */
function book(id: string, fields: Partial<UserBook> = {}): UserBook {
  const instant = '2025-03-10T12:00:00.000Z'
  return {
    id, status: 'read', rating: null, genres: [], coverColor: null, position: null, finishedOn: null, startedOn: null,
    createdAt: instant, updatedAt: instant, progressPage: 0, pageCount: null, minutesTotal: 0,
    book: { title: id, authors: [] }, ...fields,
  } as unknown as UserBook
}
const withPicture = (coverTint: string) => ({ book: { title: 'Emma', coverTint } as UserBook['book'] })
/**
 * Empty slots of a layout appear as dashes, which makes gaps visible in the expected strings.
 */
const ids = (books: (UserBook | null)[]) => books.map(item => item?.id ?? '–').join(' ')
const shelf = (count: number) => Array.from({ length: count }, (_, i) => book(`${i + 1}`))
const firstBooks = (cases: CasePage[]) => cases.map(({ books }) => `${books.length} from ${books[0]?.book.id} in ${books[0]?.slot}`)

// Months of `Date` count from 0, so 4 is May. 18 May 2025 is a Sunday and still belongs to the
// week that began on Monday the 12th.
test.for([
  ['week', new Date(2025, 4, 18), '2025-05-12'],
  ['month', new Date(2025, 4, 15), '2025-05-01'],
  ['quarter', new Date(2025, 4, 15), '2025-04-01'],
  ['year', new Date(2025, 11, 31), '2025-01-01'],
  ['all', new Date(), null],
] as const)('calculates the first day of the period "%s"', ([period, now, start]) => expect(periodStart(period, now)).toBe(start))

test('shows a finished book without a date only in the period "all"', () => {
  const books = [book('dated', { finishedOn: '2025-03-01' }), book('undated'), book('old', { finishedOn: '2025-02-28' })]
  // The month starts on 1 March, which is included, while 28 February falls outside. The `tbr` tab
  // ignores the period and keeps all three books.
  const shown = (tab: string, period: 'month' | 'all') => ids(filterByPeriod(books, tab, period, new Date(2025, 2, 20)))
  expect([shown('read', 'month'), shown('read', 'all')]).toEqual(['dated', 'dated undated old'])
  expect(shown('tbr', 'month')).toBe('dated undated old')
})

test('sorts read books without a date last, the latest addition first, and names no month for them', () => {
  const known = ['2009-06-01', '2025-03-01'].map(finishedOn => book(finishedOn.slice(0, 4), { finishedOn }))
  const unknown = ['a', 'b'].map((id, day) => book(id, { createdAt: `2025-03-0${day + 1}T12:00:00.000Z` }))
  // Book `a` was added first but changed last. It must still come after `b`, because undated books
  // are ordered by when they were added.
  const changed = { ...unknown[0], updatedAt: '2025-03-31T12:00:00.000Z' } as UserBook
  for (const tab of ['read', 'own shelf']) {
    const sorted = sortShelfBooks([changed, ...unknown.slice(1), ...known], 'date', tab, 'basis', 'en')
    expect(ids(sorted)).toBe('2025 2009 b a')
    // Dated and undated books are reversed separately. Reversing the whole list at once would put
    // `a b` in front of the dated books.
    const [oldestFirst] = splitIntoCases(sorted, 'basis', true, 'oldest', 'date')
    expect(ids(oldestFirst?.shelves.flat() ?? [])).toBe('2009 2025 a b')
    // A label needs a date at both ends, so a dated first book isn't enough when the last one is
    // undated.
    expect([sorted.slice(2), sorted].map(books => caseDateLabel(books, tab, 'date', 'en'))).toEqual([null, null])
    expect(ids(filterByPeriod(sorted, tab, 'month', new Date(2025, 2, 31)))).toBe('2025')
  }
})

// Ids are the places in each list, from 1. Equal dates fall back to the later change, and equal
// ratings to the later finish. Books without a rating, genre or position come last, as do white
// and black among the colors. Position 0 is a real position and comes first.
test.for<[ShelfSort, Partial<UserBook>[], string]>([
  ['date', [{ finishedOn: '2025-01-02' }, { finishedOn: '2025-03-02' }, { finishedOn: '2025-03-02', updatedAt: '2025-03-11T08:00:00.000Z' }], '3 2 1'],
  ['stars', [{ rating: 4, finishedOn: '2025-01-02' }, { rating: 4.5 }, {}, { rating: 4, finishedOn: '2025-01-03' }], '2 4 1 3'],
  ['genre', [{}, { genres: ['horror'] }, { genres: ['horror', 'romance'] }, { genres: ['fantasy'] }], '3 4 2 1'],
  ['color', [{ coverColor: '#000000' }, { coverColor: '#0000FF', ...withPicture('#FF0000') }, { coverColor: '#FFFFFF' }, { coverColor: '#800000' }, { coverColor: '#FF8080' }, withPicture('#FF00FF')], '5 4 2 6 3 1'],
  ['manual', [{}, { position: 4 }, { position: 0 }], '3 2 1'],
])('sorts books by %s', ([sort, fields, order]) => {
  const books = fields.map((own, i) => book(`${i + 1}`, own))
  expect(ids(sortShelfBooks(books, sort, 'read', 'basis', 'en'))).toBe(order)
})

// Accents and capitals don't separate `Élan` and `elan`, so these keep their given order. Numbers
// compare by value, which puts 2 before 10. In Polish, `Ł` is a letter of its own after `L`, so
// `Lz` precedes `Łódź`.
test('sorts titles by the rules of the language, and keeps the order of equal ones', () => {
  const titles = ['Zoë', 'Part 10', 'Élan', 'part 2', 'elan', 'Łódź', 'Lód', 'Lz']
  const books = titles.map((title, i) => book(`${i}`, { book: { title } as UserBook['book'] }))
  expect(sortShelfBooks(books, 'alpha', 'read', 'basis', 'pl').map(item => item.book.title))
    .toEqual(['Élan', 'elan', 'Lód', 'Lz', 'Łódź', 'part 2', 'Part 10', 'Zoë'])
})

test('fills one case after the other, and can show the oldest case first', () => {
  // 31 books fill two cases of 15 and leave one over. By title, "oldest" only turns the cases
  // around, so the single book comes first. By date, the books themselves are reversed before
  // splitting, so the single book ends up in the last case.
  const cases = (order: 'newest' | 'oldest', sort: ShelfSort) =>
    firstBooks(splitIntoCases(shelf(31), 'basis', true, order, sort))
  expect(cases('newest', 'alpha')).toEqual(['15 from 1 in 0', '15 from 16 in 0', '1 from 31 in 0'])
  expect(cases('oldest', 'alpha')).toEqual(['1 from 31 in 0', '15 from 16 in 0', '15 from 1 in 0'])
  expect(cases('oldest', 'date')).toEqual(['15 from 31 in 0', '15 from 16 in 0', '1 from 1 in 0'])
  expect(splitIntoCases([], 'basis', true, 'newest', 'date')).toEqual([{ index: 0, books: [], shelves: [[], [], []] }])
})

test('keeps the gaps and all books of a manually arranged bookcase', () => {
  const books = [book('a', { position: 13 }), book('b', { position: 4 }), book('c')]
  // The order "oldest" has no effect on a manual arrangement. Book `c` has no position and follows
  // the last placed book, `a`.
  const cases = buildCases(books, books, 'roman', true, 'oldest', 'manual')
  expect(cases.map(({ shelves }) => shelves.map(ids))).toEqual([['', 'b', ''], ['a c', '', '']])
  // A position counts only the slots that the skin leaves for books, so position 4 lands in slot 6
  // here.
  expect(cases[0]?.books[0]?.slot).toBe(6)
  // Books `d` and `e` are in no case, so they take the first free places, 0 and 1. The placed
  // books return to positions 4, 13 and 14.
  expect(ids(casesToLayout(cases, [...books, book('d'), book('e')], 'roman', true))).toBe('d e – – b – – – – – – – – a c')
})

// With 15 slots per case, position 20 falls in case 1, and 40 and 41 in case 2. A case with one
// visible book keeps its hidden ones too, so its count stays 2. With no visible books at all, a
// single empty case remains.
test('leaves out manually arranged cases without visible books, and keeps the numbers of the others', () => {
  const books = [0, 1, 20, 40, 41].map(position => book(`${position}`, { position }))
  const shown = (visible: UserBook[]) =>
    buildCases(books, visible, 'basis', true, 'newest', 'manual').map(({ index, books }) => [index, books.length])
  expect(shown(books)).toEqual([[0, 2], [1, 1], [2, 2]])
  expect(shown([books[0], books[4]] as UserBook[])).toEqual([[0, 2], [2, 2]])
  expect(shown([])).toEqual([[0, 0]])
})

test('shows the months of a shelf on its name plate', () => {
  const label = (days: string[], locale: 'en' | 'nl' = 'en', sort: ShelfSort = 'date') =>
    caseDateLabel(days.map(finishedOn => book(finishedOn, { finishedOn })), 'read', sort, locale)
  expect(label(['2025-03-10', '2025-02-10', '2025-01-10'])).toBe('Mar – Jan')
  expect(label(['2025-03-10', '2025-03-01'], 'nl')).toBe('Maart')
  // February 2024 to January 2025 is eleven months, so months are shown without a year. From a
  // year apart, only years are shown. Both follow the order on the shelf, not the calendar.
  expect([label(['2025-01-10', '2024-02-10']), label(['2025-08-10', '2023-07-10'])]).toEqual(['Jan – Feb', '2025 – 2023'])
  expect([label([]), label(['2025-03-10'], 'en', 'alpha')]).toEqual([null, null])
})

test('adds up the pages that were read', () => {
  const books = [
    book('a', { pageCount: 300, progressPage: 280, minutesTotal: 50 }),
    book('b', { progressPage: 120, minutesTotal: 40 }),
    book('c', { status: 'reading', pageCount: 500, progressPage: 30 }),
  ]
  // A read book counts its full 300 pages even though progress stopped at 280, or its progress of
  // 120 if the page count is unknown. The unfinished book adds only 30. The 90 minutes round up to
  // 2 hours.
  expect(shelfTotals(books)).toEqual({ books: 3, pages: 450, hours: 2 })
})

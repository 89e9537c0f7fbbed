// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest'
import type { UserBook } from '@contract/records'
import { stepBooksGoal, stepPagesGoal, stepWithWrap, toggleGenre, goalRings, goalYear } from './goals'
import { homePickBooks, isDateBlockVisible, normalizeHomeBlocks, toggleHomePick } from './homeBlocks'
import { importPercent, importRetrySummary, isImportTooLarge, looksLikeExport } from './importChecks'
import { moveListItem } from './lists'
import { minutesLeft, pageToPercent, percentToPage, progressLabel, setProgressUnit, timeLeftKey } from './progress'

/**
 * A paper book at page 100. Its own page count differs from that of `book`, so that a test can
 * tell which of the two was used.
 */
const userBook = (fields: Partial<UserBook>) => ({
  id: 'emma', format: 'paper', progressPage: 100, pageCount: 300, minutesTotal: 120, percent: 33, book: { pages: 320 },
  ...fields,
}) as UserBook

test('a book counts in the unit that its reader chose, also after a restart', async () => {
  const translate = (key: string, values: object) => `${key} ${Object.values(values).join('/')}`
  expect(progressLabel(translate, userBook({}))).toBe('homePick.pageOf 100/300')
  // The pages of `book` serve only as a fallback for the reader's own page count.
  expect(progressLabel(translate, userBook({ pageCount: null }))).toBe('homePick.pageOf 100/320')
  const audio = userBook({ format: 'audio', pageCount: null, book: { pages: null } as UserBook['book'] })
  expect(progressLabel(translate, audio)).toBe('homePick.percent 33')

  setProgressUnit('emma', 'page')
  // Emptying the module registry makes the next import run the module again. The choice must
  // therefore come from somewhere other than its variables.
  vi.resetModules()
  const restarted = await import('./progress')
  expect(restarted.progressLabel(translate, audio)).toBe('homePick.page 100')
})

test('pages and percentages stay within the book', () => {
  // Without a page count there is no percentage. Values past the end are limited: page 320 of 300
  // gives 100, and 120 percent gives page 300.
  expect([pageToPercent(150, 0), pageToPercent(320, 300), percentToPage(120, 300)]).toEqual([null, 100, 300])
})

// The pace so far is applied to the remaining pages: 120 minutes for 100 pages make 240 minutes
// for the other 200. At page 0 there is no pace, so the result is null, unlike the 0 of a finished
// book. Neither gets a text.
test.for([
  [{}, 240, { key: 'leftHours', n: 4 }],
  [{ progressPage: 280, minutesTotal: 826 }, 59, { key: 'leftMinutes', n: 59 }],
  [{ progressPage: 300 }, 0, null],
  [{ progressPage: 0 }, null, null],
] as const)('%j leaves %s minutes', ([fields, minutes, key]) => {
  expect(minutesLeft(userBook(fields))).toBe(minutes)
  expect(timeLeftKey(minutes)).toEqual(key)
})

test('home keeps the reader’s order and takes in new blocks', () => {
  const order = (saved?: Parameters<typeof normalizeHomeBlocks>[0]) =>
    normalizeHomeBlocks(saved).map(({ key, visible }) => visible ? key : `(${key})`).join(' ')
  expect(order()).toBe('continue goals stamps recap buddy readalong')
  // Covers a hidden block, a key that isn't among the blocks, an entry without `visible`, which
  // counts as shown, and a duplicate, of which the first entry wins.
  const saved = [{ key: 'goals', visible: false }, { key: 'date', visible: false }, { key: 'stamps' }, { key: 'goals' }]
  expect(order(saved)).toBe('(goals) stamps recap continue buddy readalong')
  // The date is left out of the list, but its saved visibility is still read from there. With
  // nothing saved it is visible.
  expect([isDateBlockVisible(saved), isDateBlockVisible(null)]).toEqual([false, true])
})

test('home shows the chosen books, else the automatic one', () => {
  const reading = [userBook({ id: 'emma' }), userBook({ id: 'oz' }), userBook({ id: 'dracula' })]
  const shown = (chosen: string[], automatic: string | null) =>
    homePickBooks(reading, chosen, automatic).map(({ id }) => id)
  // The order is that of the choice, not of the books being read, and an id that is no longer
  // among them is skipped.
  expect(shown(['dracula', 'gone', 'emma'], 'oz')).toEqual(['dracula', 'emma'])
  expect(shown(['gone'], 'oz')).toEqual(['oz'])
  // If the automatic book isn't being read either, the first one that is takes its place.
  expect(shown([], 'gone')).toEqual(['emma'])
  expect(homePickBooks([], ['emma'], 'emma')).toEqual([])
  // With two books chosen, a third is refused instead of replacing one.
  expect(toggleHomePick(['emma', 'oz'], 'dracula')).toEqual(['emma', 'oz'])
})

// The target is limited to the ends of the list, so 99 means last and -5 first. A source outside
// the list leaves the order unchanged.
test.for([[0, 99, 'bcda'], [3, -5, 'dabc'], [1, 2, 'acbd'], [-1, 2, 'abcd'], [4, 0, 'abcd']] as const)(
  'item %i moves to %i', ([from, to, order]) => expect(moveListItem([...'abcd'], from, to).join('')).toBe(order),
)

test('rings, steps and genres of the goals', () => {
  // 30 minutes against a goal of 20 still fill the ring just once. Without a goal for books, the
  // count is shown and the ring stays empty.
  expect(goalRings(30, 20, [60, 0, 90], 6, null)).toEqual({
    minutes: { n: 30, frac: 1 }, hours: { n: 3, frac: 1 }, books: { n: 6, frac: 0 },
  })
  // A step goes to the next multiple of 10, so 25 becomes 30 and not 35. Past either end it
  // continues at the other.
  expect([stepWithWrap(25, 1, 10, 0, 60), stepWithWrap(60, 1, 10, 0, 60), stepWithWrap(0, -1, 10, 0, 60)])
    .toEqual([30, 0, 60])
  // Stepping below the smallest goal removes it, which null stands for. The first step up from no
  // goal starts at 24 books.
  expect([stepBooksGoal(null, 1), stepBooksGoal(1, -1), stepBooksGoal(1000, 1)]).toEqual([24, null, 1000])
  expect([stepPagesGoal(null, -1), stepPagesGoal(25, -1), stepPagesGoal(250, 1)]).toEqual([null, null, 275])
  // From 1 December, goals are for the coming year.
  expect([goalYear(new Date(2025, 10, 30)), goalYear(new Date(2025, 11, 1))]).toEqual([2025, 2026])
  expect(toggleGenre(['poetry', 'western', 'crime'], 'fantasy')).toEqual(['fantasy', 'crime', 'poetry'])
})

test('an import is checked before it is sent', () => {
  // The limit itself is still accepted.
  expect([isImportTooLarge(2_093_056), isImportTooLarge(2_093_057)]).toEqual([false, true])
  expect(looksLikeExport('Book Id,Title,Author\r\n1,Emma,Austen', 'goodreads')).toBe(true)
  expect(looksLikeExport('Title,Authors,Read Status\n', 'storygraph')).toBe(true)
  // Only the first line counts as the header, so matching column names in the second don't help.
  expect(looksLikeExport('Name\nTitle,Author', 'goodreads')).toBe(false)
  // Jobs that are pending or retrying aren't done yet: 6 of 8 make 75 percent.
  expect(importPercent({ total: 8, pending: 1, retrying: 1 })).toBe(75)
})

test('the next attempt is named only when every one is known and to come', () => {
  const now = new Date('2025-03-07T12:00:00Z')
  const job = (nextAttemptAt: string | null) => ({ status: 'retrying', retrying: 2, nextAttemptAt }) as const
  const next = (...jobs: ReturnType<typeof job>[]) => importRetrySummary(jobs, now)
  expect(next()).toBeNull()
  // The counts of the jobs are added up, and the earliest attempt is named whatever their order.
  expect(next(job('2025-03-07T14:00:00Z'), job('2025-03-07T13:00:00Z')))
    .toEqual({ n: 4, next: new Date('2025-03-07T13:00:00Z') })
  // One unknown time hides the moment for all jobs, but the count still includes them. A time that
  // has passed does the same.
  expect(next(job('2025-03-07T14:00:00Z'), job(null))).toEqual({ n: 4, next: null })
  expect(next(job('2025-03-07T11:00:00Z'))).toEqual({ n: 2, next: null })
})

// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest'
import type { UserBook } from '@contract/records'
import {
  minutesLeft, pageToPercent, percentToPage, progressLabel, setProgressUnit, shownPosition, timeLeftKey,
} from './progress'

/**
 * By default, 200 of 300 pages are left at 72 seconds each. The book's own 320 pages count only
 * when `pageCount` is null.
 */
const userBook = (fields: Partial<UserBook>) => ({
  id: 'emma', format: 'paper', progressPage: 100, pageCount: 300, secondsPerPage: 72, percent: 33, book: { pages: 320 },
  ...fields,
}) as UserBook

test('shows the position in the chosen unit, even after a restart', async () => {
  const translate = (key: string, values: object) => `${key} ${Object.values(values).join('/')}`
  expect(progressLabel(translate, userBook({}))).toBe('homePick.pageOf 100/300')
  expect(progressLabel(translate, userBook({ pageCount: null }))).toBe('homePick.pageOf 100/320')
  // Audio books default to percent, and without any page total the stored percentage is shown as
  // it is.
  const audio = userBook({ format: 'audio', pageCount: null, book: { pages: null } as UserBook['book'] })
  expect(progressLabel(translate, audio)).toBe('homePick.percent 33')

  setProgressUnit('emma', 'page')
  // Clears the module cache, so that the next import reads the unit from storage again. The module
  // imported above would still hold it in memory.
  vi.resetModules()
  const restarted = await import('./progress')
  expect(restarted.progressLabel(translate, audio)).toBe('homePick.page 100')
})

// If just one of page and percentage is set, it is shown whatever the format. If both or neither
// are set, the format decides: percent for audio, page for paper. A finished book is shown in
// percent although its page is 100.
test.for<[string, Partial<UserBook>, ReturnType<typeof shownPosition>, string]>([
  ['not begun', { progressPage: 0, percent: 0 }, { page: 0, percent: 0 }, 'homePick.page'],
  ['with a percentage from another device', { progressPage: 0, percent: 40 }, { page: null, percent: 40 }, 'homePick.percent'],
  ['with a page from another device', { format: 'audio', percent: 0 }, { page: 100, percent: null }, 'homePick.page'],
  ['read in percent after page 100', { format: 'audio', percent: 40 }, { page: null, percent: 40 }, 'homePick.percent'],
  ['read by page after 40%', { percent: 40 }, { page: 100, percent: null }, 'homePick.page'],
  ['finished', { status: 'read', percent: 100 }, { page: null, percent: 100 }, 'homePick.percent'],
])('without a page count, a book that is %s shows no contradicting position', ([, fields, position, label]) => {
  // The id differs from `emma`, whose unit was set to page in the test above. With that id, the
  // audio case with both values would show the page.
  const book = userBook({ id: 'tape', pageCount: null, book: { pages: null } as UserBook['book'], ...fields })
  expect(shownPosition(book)).toEqual(position)
  expect(progressLabel(key => key, book)).toBe(label)
})

test('limits pages and percentages to the length of the book', () => {
  // A total of 0 counts as unknown. 320 of 300 pages would be 107%, and 120% would be page 360.
  expect([pageToPercent(150, 0), pageToPercent(320, 300), percentToPage(120, 300)]).toEqual([null, 100, 300])
})

// 200 * 72 / 60 is 240 minutes, and 20 * 177 / 60 is 59, just below the switch to hours. A
// finished book has 0 minutes left but no text, while page 0 or a missing pace gives no estimate.
test.for([
  [{}, 240, { key: 'leftHours', n: 4 }],
  [{ progressPage: 280, secondsPerPage: 177 }, 59, { key: 'leftMinutes', n: 59 }],
  [{ progressPage: 300 }, 0, null],
  [{ progressPage: 0 }, null, null],
  [{ secondsPerPage: null }, null, null],
] as const)('estimates the time left in a book with %j as %s minutes', ([fields, minutes, key]) => {
  expect(minutesLeft(userBook(fields))).toBe(minutes)
  expect(timeLeftKey(minutes)).toEqual(key)
})

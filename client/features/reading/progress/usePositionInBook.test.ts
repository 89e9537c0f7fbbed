// @vitest-environment happy-dom
import { expect, test } from 'vitest'
import { shallowRef } from 'vue'
import type { UserBook } from '@contract/records'
import { setProgressUnit } from '@/utils/reading/progress'
import { usePositionInBook } from './usePositionInBook'

/**
 * The progress unit is set by book id, so a random id keeps one test's unit away from the next.
 * `fields` comes last and overrides the defaults.
 */
function openBook(fields: Partial<UserBook>, pages: number | null = null) {
  const id = Math.random().toString()
  const untouched = { progressPage: 0, percent: 0, pageCount: null, format: null }
  const book = shallowRef({ id, ...untouched, book: { pages }, ...fields } as UserBook)
  return { book, ...usePositionInBook(() => book.value) }
}

test('keeps the page when the unit changes to percent, until the reader enters a percentage', () => {
  // Page 186 of 342 is 54.4 percent, shown as 54, while 54 percent of 342 is 184.7, or page 185.
  // Converting back would thus move the reader.
  const { book, page, percent } = openBook({ pageCount: 342, progressPage: 186 })
  setProgressUnit(book.value.id, 'percent')
  expect([percent.value, page.value], '54 percent alone would be page 185').toEqual([54, 186])
  percent.value = 50
  expect(page.value).toBe(171)
  setProgressUnit(book.value.id, 'page')
  page.value = 340
  expect(percent.value).toBe(99)
})

test('reaches every percentage in a book of less than 100 pages', () => {
  const { percent } = openBook({ pageCount: 50, progressPage: 25, format: 'audio' })
  // Reads 50, from page 25 of 50, and writes 49. One page is 2 percent here, so 49 survives only
  // because the entered percentage is kept as it is.
  percent.value -= 1
  expect(percent.value).toBe(49)
})

test('saves a percentage while the page total is unknown, and a page afterwards', () => {
  const { book, page, percent, changedPosition } = openBook({ format: 'audio', percent: 30 })
  expect(changedPosition.value).toEqual({})
  percent.value = 35
  expect([page.value, changedPosition.value]).toEqual([0, { percent: 35 }])
  // Once the total is known, the same entry of 35 percent becomes page 70 of 200, and is saved as
  // a page.
  book.value = { ...book.value, pageCount: 200 }
  expect([page.value, changedPosition.value]).toEqual([70, { page: 70 }])
})

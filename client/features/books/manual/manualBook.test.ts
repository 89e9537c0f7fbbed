/*
 * Checks which fields of a hand-entered book are rejected, and how an accepted form is turned into
 * a request.
 */
import { expect, test, vi } from 'vitest'
import { manualBookErrors, manualBookRequest, type ManualBookForm } from './manualBook'

/**
 * A valid form with untidy spaces and a lower-case x in the ISBN. Each case overrides only some
 * fields.
 */
const form: ManualBookForm = {
  title: ' Deep Water ', author: 'Mo Reed ', pages: '', year: '', isbn: '0 8044-2957-x', format: 'ebook', status: 'read',
  cover: null,
}

// Pages may run from 1 to 100000. A dot groups thousands, so '100.001' is too large, while '12.5'
// is no valid number.
test.for<[Partial<ManualBookForm>, string[]]>([
  [{}, []],
  [{ title: ' ', author: '', isbn: '' }, ['title', 'author', 'isbn']],
  [{ isbn: '9789023400012' }, ['isbn']],
  [{ pages: '1', year: '2100' }, []],
  [{ pages: ' 100000 ', year: '-800' }, []],
  [{ pages: '0', year: '2101' }, ['pages', 'year']],
  [{ pages: '100001', year: '19x4' }, ['pages', 'year']],
  [{ pages: '12.5' }, ['pages']],
  [{ pages: '100.001' }, ['pages']],
])('a new book with the fields %j has errors in %j', ([fields, wrong]) => {
  expect(Object.keys(manualBookErrors({ ...form, ...fields }))).toEqual(wrong)
})

test('a new book is sent with plain numbers, a normalized ISBN and the local date', () => {
  // Months count from 0, so this is 14 March, at local midnight.
  vi.useFakeTimers({ now: new Date(2025, 2, 14), toFake: ['Date'] })
  expect(manualBookRequest({ ...form, pages: '1.200' })).toEqual({
    title: 'Deep Water', author: 'Mo Reed', pages: 1200, year: null, isbn: '080442957X', format: 'ebook', status: 'read',
    cover: null, localDate: '2025-03-14',
  })
  vi.useRealTimers()
})

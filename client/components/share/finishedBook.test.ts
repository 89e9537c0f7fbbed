/*
 * Checks how review excerpts are cut, how reading days are counted, and which finished books may
 * be shared.
 */
import { expect, test } from 'vitest'
import type { ShelfLevel } from '@contract/records'
import { canShareFinished, quoteExcerpt, readingDays, shelfVisibilities } from './finishedBook'

/**
 * These 150 characters exceed the limit of 120. Of the 119 that leave room for the ellipsis, the
 * last space is at index 114, so the excerpt keeps 114. In the variant with commas, that space is
 * at index 113, and the comma before it is dropped as well.
 */
const clause = 'word '.repeat(30)

test.each([
  ['Wow.  Nothing else\nto say.', 'Wow.'],
  ['Is it 3.5 stars? Yes.', 'Is it 3.5 stars?'],
  ['  no end at\n all ', 'no end at all'],
  [' ', null],
  [`${clause}end.`, `${clause.slice(0, 114)}…`],
  [`${'word, '.repeat(30)}end.`, `${'word, '.repeat(19).slice(0, -2)}…`],
  ['a'.repeat(200), `${'a'.repeat(119)}…`],
])('the excerpt of the review %j is %j', (review, excerpt) => {
  expect(quoteExcerpt(review, false)).toBe(excerpt)
  expect(quoteExcerpt(review, true)).toBeNull()
})

test('the number of reading days includes the first and the last day', () => {
  expect(readingDays('2026-03-28', '2026-03-28')).toBe(1)
  expect(readingDays('2026-03-28', '2026-04-02')).toBe(6)
  expect([readingDays('2026-03-28', '2026-03-27'), readingDays(null, '2026-03-27')]).toEqual([null, null])
})

test('only finished books that are neither private nor on a private shelf can be shared', () => {
  const shelf = (key: ShelfLevel['key'], id: string | null, effective: ShelfLevel['effective']) =>
    ({ key, id, effective, name: null, count: 1, level: null })
  // The private `tbr` shelf must not matter, since a book with the status `read` isn't on it.
  const shelves = {
    builtin: [shelf('tbr', null, 'private'), shelf('read', null, 'friends')],
    custom: [shelf('custom', 'secrets', 'private'), shelf('custom', 'summer', 'everyone')],
  }
  const read = { status: 'read', private: false } as const
  const canShare = (shelfId?: string, book: Parameters<typeof canShareFinished>[0] = read) =>
    canShareFinished(book, shelfVisibilities(shelves, book.status, shelfId))

  expect([canShare(), canShare('summer'), canShare('secrets')]).toEqual([true, true, false])
  // An empty shelf id counts as no chosen shelf. The book with the status `reading` matches no
  // shelf here, so only its status rules it out.
  expect([canShare('', { ...read, private: true }), canShare('', { ...read, status: 'reading' })]).toEqual([false, false])
})

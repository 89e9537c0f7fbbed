/*
 * Checks the progress texts and the picture's figures for a finished book. A fake translator
 * echoes keys and numbers, so the expected strings show which text was chosen and with what
 * values, whatever the real translations say.
 */
import { expect, test } from 'vitest'
import type { UserBook } from '@contract/records'
import { finishedCard } from './finishedCard'
import { yearProgressTexts } from './finishedTexts'

/**
 * Turns `finished.toGoal` with `{ n: 12 }` into "toGoal 12". A missing count is dropped, but a
 * count of 0 would stay.
 */
const translate = (key: string, values: object, count?: number) =>
  [key.split('.').at(-1), ...Object.values(values), count].filter(part => part !== undefined).join(' ')

// The optional last columns are the day of finishing and today. Yesterday still counts, two days
// ago doesn't, and neither does yesterday if it fell in the previous year.
test.for([
  [12, 24, 'nth 12 2026 toGoal 12'],
  [12, 12, 'nth 12 2026 goalReached'],
  [13, 12, 'nth 13 2026 goalReached'],
  [12, 0, 'nth 12 2026'],
  [12, null, 'nth 12 2026'],
  [0, 24, ''],
  [12, 24, 'nth 12 2026 toGoal 12', '2026-03-02'],
  [12, 24, '', '2026-03-01'],
  [12, 24, '', '2025-12-31', '2026-01-01'],
] as const)('with %i books read and a goal of %s, the page for a finished book says "%s"', ([booksReadThisYear, booksGoal, line, finishedOn = '2026-03-03', today = '2026-03-03']) => {
  expect(yearProgressTexts({ finishedOn }, { booksReadThisYear, booksGoal }, today, translate).join(' ')).toBe(line)
})

const emma = {
  book: { title: 'Emma', authors: [{ name: 'Jane Austen' }, { name: 'Somebody' }], coverUrl: null, pages: 474 },
  rating: 4.5, startedOn: null, finishedOn: '2026-03-03', pageCount: null,
} as unknown as UserBook

// From 3 March 2023 to 3 March 2026 is 1,096 days, with one leap day. Both ends count, which makes
// 1,097, and 1 for a book read within a day.
test.for([
  [{}, ['3 mrt finished']],
  [{ startedOn: '2023-03-03', pageCount: 1200 }, ['3 mrt finished', '1.097 days 1097', '1.200 pages 1200']],
  [{ startedOn: '2026-03-03', pageCount: 1 }, ['3 mrt finished', '1 days 1', '1 pages 1']],
  [{ finishedOn: null, startedOn: '2026-03-01' }, []],
] as const)('shows only known figures on the picture of a book with %o', ([fields, figures]) => {
  const card = finishedCard({ ...emma, ...fields }, { stars: false, quote: null }, translate, 'nl')
  // The rating is null although the book has 4.5, because `stars` is false.
  expect(card).toMatchObject({ rating: null, book: { author: 'Jane Austen, Somebody' } })
  expect(card.figures.map(({ value, label }) => `${value} ${label}`)).toEqual(figures)
})

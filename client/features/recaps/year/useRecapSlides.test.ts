/*
 * Tests the slides as plain data, with the fallback texts loaded so that whole sentences can be
 * compared. One complete review serves as the base, and each test overrides just the fields it is
 * about. The helpers build the slides anew for each call, so the tests share no changing state.
 */
import { beforeAll, expect, test } from 'vitest'
import { ref } from 'vue'
import type { BookBrief, YearReview } from '@contract/records'
import { loadFallbackTexts } from '@/i18n'
import type { RecapSlideKey, RecapSlideView } from '@/utils/recaps/yearReview'
import { useRecapSlides } from './useRecapSlides'

beforeAll(loadFallbackTexts)

const emma = { userBookId: 'emma', title: 'Emma', days: 2, pages: 1200 } as BookBrief
/**
 * The level is part of the key, so two levels of a family are different badges of the same family.
 */
const badge = (family: string, level: number) =>
  ({ key: `${family}_${level}`, family, level, levels: 3, target: level, icon: 'book', shareable: true }) as YearReview['badges'][number]

/**
 * The values are chosen for their edge cases: `other` is the largest genre, `topMonths` is empty
 * so that the best month has to come from `perMonth`, the streak is a single day, and both badges
 * belong to one family.
 */
const review: YearReview = {
  year: 2025, totals: { books: 15, pages: 4200, hours: 90 }, prevBooks: 12, covers: [emma],
  genres: [{ genre: 'other', percent: 60 }, { genre: 'crime', percent: 40 }],
  topMonths: [], perMonth: [0, 4, 1, 4, 0, 0, 0, 0, 0, 0, 0, 6], longestStreak: 1,
  fastest: emma, thickest: emma, topAuthor: { name: 'Jane Austen', books: 3 }, sharedAuthor: null,
  badges: [badge('books', 1), badge('books', 2)], top5: [],
}

/**
 * Passing null stands for a review that hasn't been loaded, while an empty object gives the base
 * review.
 */
function slidesOf(fields: Partial<YearReview> | null, forOthers = false) {
  const { slides } = useRecapSlides(ref(fields && { ...review, ...fields }), ref(2025), { forOthers })
  return slides.value
}

/**
 * Finds a slide by its key and narrows its type to match, so that tests can read the fields of
 * that slide. The result is undefined if the slide was left out.
 */
function slide<Key extends RecapSlideKey>(key: Key, fields: Partial<YearReview> = {}) {
  return slidesOf(fields).find((view): view is Extract<RecapSlideView, { key: Key }> => view.key === key)
}

test('the year review leaves out slides without data', () => {
  // `top5` is missing here because the base review has no favourite books.
  expect(slidesOf({}).map(({ key }) => key)).toEqual(['intro', 'totals', 'genres', 'months', 'records', 'badges'])
  expect(slide('records', { fastest: null, thickest: null, topAuthor: null })).toBeUndefined()
  // A review that isn't there and a year without books both give the intro alone, with its text
  // for an empty year.
  for (const nothing of [null, { totals: { books: 0, pages: 0, hours: 0 } }]) {
    expect(slidesOf(nothing)).toMatchObject([{ key: 'intro', year: '2025', title: 'No books finished yet' }])
  }
})

// Covers each form of the comparison: none after a year without books, the same number, a
// difference of one, a difference written as a word, and one written in figures because it has no
// word.
test.for([
  [0, 'That is 4,200 pages and 90 hours.'],
  [15, 'That is 4,200 pages and 90 hours. As many books as in 2024.'],
  [14, 'That is 4,200 pages and 90 hours. One book more than in 2024.'],
  [12, 'That is 4,200 pages and 90 hours. Three books more than in 2024.'],
  [27, 'That is 4,200 pages and 90 hours. 12 books fewer than in 2024.'],
] as const)('compares a year of 15 books with one of %i books: %s', ([prevBooks, sentence]) => {
  const totals = slide('totals', { prevBooks })
  expect(totals?.sentence.map(({ text }) => text).join('')).toBe(sentence)
  // The comparison has no bold parts, so the bold texts are the same in each case.
  expect(totals?.sentence.filter(({ bold }) => bold).map(({ text }) => text)).toEqual(['4,200 pages', '90 hours'])
})

test('the review of a year with only imported books doesn\'t mention hours or a streak', () => {
  // Without hours the sentence shrinks to the pages, and a streak of 0 gives an empty text instead
  // of `0 days`.
  const brought = { totals: { books: 15, pages: 4200, hours: 0 }, prevBooks: 15, longestStreak: 0 }
  expect(slide('totals', brought)?.sentence.map(({ text }) => text).join('')).toBe('4,200 pages. As many books as in 2024.')
  expect(slide('months', brought)?.streak).toBe('')
})

test('slides for sharing don\'t contain private books or badges', () => {
  const secret = { ...emma, title: 'Secret', shareable: false }
  const year = {
    covers: [secret, emma], fastest: secret, sharedAuthor: { name: 'George Eliot', books: 2 }, top5: [secret, emma],
    badges: [{ ...badge('hours', 2), shareable: false }, badge('books', 1)],
  }
  // The intro is skipped, and the empty objects stand for genres and months, which aren't checked
  // here. Emma is in the records as the thickest book, since the fastest one is private. She keeps
  // place 2 in the top 5 although the book before her is hidden.
  expect(slidesOf(year, true).slice(1)).toMatchObject([
    { covers: [{ title: 'Emma' }] }, {}, {}, { items: [{ title: 'Emma' }, { title: 'George Eliot' }] },
    { number: '1', items: [{ badge: { family: 'books' } }] }, { books: [{ title: 'Emma', place: 2 }] },
  ])
  expect(slidesOf({ top5: [secret] }, true).map(({ key }) => key), 'has no slide without books').not.toContain('top5')
})

test('the year review names the top genre, the best months, the records and the badges', () => {
  // `other` has 60%, but the slide names the largest real genre.
  expect(slide('genres')).toMatchObject({ name: 'Crime', sub: '40% of your books' })
  // The highest value in `perMonth` is 6 at index 11, which is month 12.
  expect(slide('months')).toMatchObject({ name: 'December', sub: '6 books', highlight: [12], streak: '1 day in a row' })
  expect(slide('months', { topMonths: [2, 4] })).toMatchObject({ name: 'February and April' })
  expect(slide('records')?.items.map(({ value }) => value)).toEqual(['in 2 days', '1,200 pages', '3 books'])
  expect(slide('badges')).toMatchObject({ number: '1', unit: 'badge', levels: '2 levels', items: [{ badge: { level: 2 } }] })
  // The title of this badge and the title of its level are the same, so the level is left blank.
  const listener = { ...badge('audiobook', 1), key: 'audiobook' }
  expect(slide('badges', { badges: [listener] })?.items).toMatchObject([{ name: 'Listener', level: '' }])
})

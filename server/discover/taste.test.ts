import { expect, test } from 'vitest'
import type { Genre, Status } from '@contract/keys'
import { fitsMood, Taste, type KnownWork } from './taste'

const work = (title: string, status: Status | null, genres: Genre[], more: Partial<KnownWork> = {}): KnownWork =>
  ({ id: title, title, status, genres, authors: [], rating: null, lessLike: false, ...more })

const like = (genres: Genre[], ...authors: string[]) => ({ genres, authors })

test.each<[string, KnownWork[], ReturnType<typeof like>, number | null, number]>([
  ['nothing known', [], like(['poetry']), null, 3],
  ['a favourite genre, and the mean of two', [], like(['crime', 'poetry']), null, 3 + 1.5],
  ['an own book', [work('A', 'tbr', ['poetry'], { authors: ['x'] })], like(['poetry'], 'x'), 4.5, 4.5 + 1 + 1],
  ['a loved one', [work('A', 'read', ['poetry'], { authors: ['x'], rating: 4 })], like(['poetry'], 'x'), null, 3 + 3 + 5],
  ['a rating between', [work('A', 'read', ['poetry'], { rating: 3 })], like(['poetry']), null, 4],
  ['a bad one, rated in passing', [work('A', null, ['poetry'], { authors: ['x'], rating: 2 })], like(['poetry'], 'x'), null, 3 - 2 - 4],
  ['less like this', [work('A', null, ['poetry'], { authors: ['x'], lessLike: true })], like(['poetry'], 'x'), null, 3 - 3 - 4],
  ['no genre', [work('A', 'read', ['poetry'])], like([]), null, 3],
])('the score of a work: %s', (_, works, tip, average, score) => {
  expect(new Taste(['crime'], works).score(tip, average)).toBe(score)
})

test('a work is like another by its author or two genres, and the best rated one is named', () => {
  const taste = new Taste([], [
    work('Pile', 'tbr', ['crime', 'historical']),
    work('Good', 'read', ['crime', 'historical'], { rating: 3.5 }),
    work('Better', 'read', ['crime', 'historical', 'classics'], { rating: 4.5 }),
    work('By her', 'reading', ['poetry'], { authors: ['x'] }),
    work('Rated only', null, ['scifi', 'horror'], { rating: 5 }),
  ])
  const titles = (tip: ReturnType<typeof like>) =>
    [taste.resembling(tip), taste.likeRead(tip), taste.likePile(tip)].map(found => found?.title ?? null)
  expect(titles(like(['historical', 'crime']))).toEqual(['Better', 'Better', 'Pile'])
  expect(titles(like(['crime']))).toEqual([null, null, null])
  expect(titles(like(['crime'], 'x'))).toEqual(['By her', null, null])
  expect(titles(like(['scifi', 'horror']))).toEqual([null, null, null])
})

test('a mood is what readers named, and else the genre', () => {
  expect(fitsMood('tense', ['dark'], ['poetry'])).toBe(true)
  expect(fitsMood('tense', ['funny'], ['thriller'])).toBe(false)
  expect(fitsMood('tense', [], ['thriller'])).toBe(true)
})

import { expect, test } from 'vitest'
import type { DiscoverMood, Genre, Mood, Status } from '@contract/keys'
import { fitsMood } from './fitting'
import { Taste, type ReaderWork } from './taste'

const work = (title: string, status: Status | null, genres: Genre[], more: Partial<ReaderWork> = {}): ReaderWork =>
  ({ id: title, title, status, genres, authors: [], tags: [], rating: null, lessLike: false, ...more })

test.each<[string, ReaderWork[], string[]]>([
  ['nothing but a favourite genre', [], ['crime', 'crime poetry', 'poetry']],
  ['a loved author', [work('A', 'read', ['poetry'], { authors: ['x'], rating: 5 })], ['poetry by x', 'poetry', 'horror']],
  ['a loved subject', [work('A', 'read', ['horror'], { tags: ['sea'], rating: 4 })], ['horror of sea', 'horror']],
  ['a book that was no pleasure', [work('A', 'dnf', ['crime'], { authors: ['x'], rating: 1 })], ['crime', 'crime by x']],
  ['less like this, on no shelf', [work('A', null, ['horror'], { authors: ['x'], lessLike: true })], ['crime', 'poetry', 'horror']],
  // Twenty of one genre don't shut out everything else.
  [
    'much of one genre, and two loved books of another',
    [
      ...Array.from({ length: 20 }, (_, number) => work(`${number}`, 'read', ['romance'], { rating: 4 })),
      work('A', 'read', ['horror'], { authors: ['x'], rating: 5 }), work('B', 'read', ['horror'], { authors: ['x'], rating: 5 }),
    ],
    ['horror by x', 'romance', 'horror', 'poetry'],
  ],
])('the order of tips after %s', (_, works, order) => {
  const taste = new Taste(['crime'], works)
  const score = (tip: string) => {
    const [, genres = '', author, tag] = /^([a-z ]+?)(?: by (\w+))?(?: of (\w+))?$/.exec(tip) ?? []
    return taste.score({ genres: genres.split(' ') as Genre[], authors: author ? [author] : [], tags: tag ? [tag] : [] })
  }
  expect(order.toSorted((a, b) => score(b) - score(a))).toEqual(order)
  expect(new Set(order.map(score)).size).toBe(order.length)
})

test('the own book that speaks for a tip: by its author, else most like it, else best rated, and none that disappointed', () => {
  const taste = new Taste([], [
    work('Pile', 'tbr', ['scifi']),
    work('Good', 'read', ['crime', 'historical'], { rating: 3.5 }),
    work('Better', 'paused', ['crime', 'historical'], { rating: 4.5 }),
    work('Close', 'read', ['crime', 'historical', 'classics'], { rating: 3 }),
    work('Ashore', 'read', ['thriller'], { rating: 5 }),
    work('At sea', 'read', ['thriller'], { rating: 4, tags: ['sea'] }),
    work('By her', 'reading', ['poetry'], { authors: ['x'] }),
    work('By her, and worse', 'read', ['poetry', 'crime'], { authors: ['x'], rating: 2 }),
    work('Given up', 'dnf', ['horror'], { rating: 5 }),
    work('Rated elsewhere', null, ['romance'], { rating: 4 }),
    work('Old poems', 'read', ['classics', 'poetry']),
    work('Love today', 'read', ['romance', 'literary']),
    work('Love then', 'read', ['romance', 'classics']),
  ])
  const named = (genres: Genre[], ...authors: string[]) => {
    const { kind, work } = taste.reason({ id: 'x', genres, authors, tags: ['sea'] }) ?? {}
    return kind ? `${kind} ${work?.title}` : null
  }
  expect(named(['historical', 'crime'])).toBe('because_read Better')
  expect(named(['crime', 'classics'])).toBe('because_read Close')
  expect(named(['crime', 'horror'])).toBeNull()
  expect(named(['crime'])).toBe('because_read Better')
  expect(named(['crime', 'historical'], 'x')).toBe('because_read By her')
  expect(named(['scifi', 'horror'])).toBe('like_tbr Pile')
  expect(named(['horror'])).toBeNull()
  expect(named(['classics']), 'nothing but old, too').toBeNull()
  expect(named(['thriller'])).toBe('because_read At sea')
  expect(named(['romance', 'horror'])).toBe('because_read Rated elsewhere')
  expect(named(['romance', 'classics', 'literary'])).toBe('because_read Love then')
  expect(named(['thriller', 'graphic_novel']), 'another form').toBeNull()
})

test('of many books that are as good none speaks for all', () => {
  const own = Array.from({ length: 20 }, (_, number) => work(`Own ${number}`, 'read', ['crime'], { rating: 4 }))
  const taste = new Taste([], [...own, work('Poor', 'read', ['crime'], { rating: 3 })])
  const named = Array.from({ length: 60 }, (_, number) => taste.findMostSimilar(work(`Tip ${number}`, null, ['crime']))?.title)
  expect(new Set(named).size).toBeGreaterThan(10)
  expect(named).not.toContain('Poor')
})

test.each<[DiscoverMood, Mood[], Genre[], string[], boolean]>([
  ['tense', ['dark'], ['poetry'], [], true],
  ['tense', ['funny'], ['thriller'], [], false],
  ['tense', [], ['thriller'], [], true],
  ['light', [], ['scifi'], ['humour'], true],
  ['light', [], ['graphic_novel'], ['humour', 'holocaust'], false],
  ['light', ['funny'], ['horror'], [], true],
  ['tearjerker', [], ['literary'], [], false],
  ['tearjerker', [], ['literary'], ['grief'], true],
])('for %s, called %j by readers, of %j about %j: %s', (mood, moods, genres, tags, fits) => {
  expect(fitsMood(mood, { moods, genres, tags })).toBe(fits)
})

/*
 * Checks how a reader's favourites and books turn into scores, reasons and mood matches, without a
 * database. `readerWork` builds the books, and the taste tests pass them to a fresh `Taste`, which
 * learns its weights and separates read from unread books in its constructor. The tests compare
 * orders, titles and nulls rather than exact scores, so weights may change as long as these
 * preferences hold.
 */
import { expect, test } from 'vitest'
import type { DiscoverMood, Genre, Mood, Status } from '@contract/keys'
import { fitsMood } from './moodsAndSeasons'
import { Taste, type ReaderWork } from './taste'

const readerWork = (
  title: string, status: Status | null, genres: Genre[], more: Partial<ReaderWork> = {},
): ReaderWork => ({ id: title, title, status, genres, authors: [], tags: [], rating: null, lessLike: false, ...more })

// Each row lists tips from best to worst. In the last row, twenty liked romances add 3 each, and
// log2(1 + 60) is about 5.9. Two loved horror books give their genre 6 and their author 10, so
// "horror by x" gets about 2.8 + 3.5 = 6.3 and comes first.
test.each<[string, ReaderWork[], string[]]>([
  ['choosing a favourite genre', [], ['crime', 'crime poetry', 'poetry']],
  ['loving a book by an author', [readerWork('A', 'read', ['poetry'], { authors: ['x'], rating: 5 })], ['poetry by x', 'poetry', 'horror']],
  ['loving a book about a subject', [readerWork('A', 'read', ['horror'], { tags: ['sea'], rating: 4 })], ['horror of sea', 'horror']],
  ['disliking a book', [readerWork('A', 'dnf', ['crime'], { authors: ['x'], rating: 1 })], ['crime', 'crime by x']],
  ['asking for less like a book on no shelf', [readerWork('A', null, ['horror'], { authors: ['x'], lessLike: true })], ['crime', 'poetry', 'horror']],
  // Twenty books of one genre don't crowd out all others.
  [
    'reading much of one genre and loving two books of another',
    [
      ...Array.from({ length: 20 }, (_, number) => readerWork(`${number}`, 'read', ['romance'], { rating: 4 })),
      readerWork('A', 'read', ['horror'], { authors: ['x'], rating: 5 }), readerWork('B', 'read', ['horror'], { authors: ['x'], rating: 5 }),
    ],
    ['horror by x', 'romance', 'horror', 'poetry'],
  ],
])('ranks tips by the taste of a reader after %s', (_, works, order) => {
  const taste = new Taste(['crime'], works)
  const score = (tip: string) => {
    // The genre part must be lazy, since its characters also match " by x". A greedy one would
    // swallow the author and the tag.
    const [, genres = '', author, tag] = /^([a-z ]+?)(?: by (\w+))?(?: of (\w+))?$/.exec(tip) ?? []
    return taste.score({ genres: genres.split(' ') as Genre[], authors: author ? [author] : [], tags: tag ? [tag] : [] })
  }
  expect(order.toSorted((a, b) => score(b) - score(a))).toEqual(order)
  // Sorting is stable, so tips with equal scores would keep the expected order and pass the check
  // above. Distinct scores rule that out.
  expect(new Set(order.map(score)).size).toBe(order.length)
})

test('the reason for a tip is the most similar book that the reader doesn’t dislike, if possible by the same author', () => {
  // "By her, and worse" is disliked because of its 2, and "Given up" is neither read nor to be
  // read despite its 5, so neither may become a reason.
  const taste = new Taste([], [
    readerWork('Pile', 'tbr', ['scifi']),
    readerWork('Good', 'read', ['crime', 'historical'], { rating: 3.5 }),
    readerWork('Better', 'paused', ['crime', 'historical'], { rating: 4.5 }),
    readerWork('Close', 'read', ['crime', 'historical', 'classics'], { rating: 3 }),
    readerWork('Ashore', 'read', ['thriller'], { rating: 5 }),
    readerWork('At sea', 'read', ['thriller'], { rating: 4, tags: ['sea'] }),
    readerWork('By her', 'reading', ['poetry'], { authors: ['x'] }),
    readerWork('By her, and worse', 'read', ['poetry', 'crime'], { authors: ['x'], rating: 2 }),
    readerWork('Given up', 'dnf', ['horror'], { rating: 5 }),
    readerWork('Rated elsewhere', null, ['romance'], { rating: 4 }),
    readerWork('Old poems', 'read', ['classics', 'poetry']),
    readerWork('Love today', 'read', ['romance', 'literary']),
    readerWork('Love then', 'read', ['romance', 'classics']),
  ])
  // Every tip has the tag "sea", which lets "At sea" beat the higher rated "Ashore".
  const reasonFor = (genres: Genre[], ...authors: string[]) => {
    const { kind, work } = taste.findReason({ id: 'x', genres, authors, tags: ['sea'] }) ?? {}
    return kind ? `${kind} ${work?.title}` : null
  }
  expect(reasonFor(['historical', 'crime'])).toBe('because_read Better')
  expect(reasonFor(['crime', 'classics'])).toBe('because_read Close')
  expect(reasonFor(['crime', 'horror'])).toBeNull()
  expect(reasonFor(['crime'])).toBe('because_read Better')
  // The shared author outweighs two shared genres: "By her" is poetry, yet it wins over "Better".
  expect(reasonFor(['crime', 'historical'], 'x')).toBe('because_read By her')
  expect(reasonFor(['scifi', 'horror'])).toBe('like_tbr Pile')
  expect(reasonFor(['horror'])).toBeNull()
  expect(reasonFor(['classics']), 'two works aren’t similar just because both are classics').toBeNull()
  expect(reasonFor(['thriller'])).toBe('because_read At sea')
  expect(reasonFor(['romance', 'horror'])).toBe('because_read Rated elsewhere')
  expect(reasonFor(['romance', 'classics', 'literary'])).toBe('because_read Love then')
  expect(reasonFor(['thriller', 'graphic_novel']), 'a comic isn’t similar to a novel').toBeNull()
})

test('names different books as reasons if many are equally similar', () => {
  const ownBooks = Array.from({ length: 20 }, (_, number) => readerWork(`Own ${number}`, 'read', ['crime'], { rating: 4 }))
  const taste = new Taste([], [...ownBooks, readerWork('Poor', 'read', ['crime'], { rating: 3 })])
  // The tips differ only in id and title, so the variety can't come from their genres, authors or
  // tags.
  const similarTitles = Array.from({ length: 60 }, (_, number) => taste.findMostSimilar(readerWork(`Tip ${number}`, null, ['crime']))?.title)
  expect(new Set(similarTitles).size).toBeGreaterThan(10)
  expect(similarTitles).not.toContain('Poor')
})

// The columns are the wanted mood, then the work's moods, genres and tags. Known moods overrule
// the genre: a funny thriller isn't tense, but a thriller without moods is.
test.each<[DiscoverMood, Mood[], Genre[], string[], boolean]>([
  ['tense', ['dark'], ['poetry'], [], true],
  ['tense', ['funny'], ['thriller'], [], false],
  ['tense', [], ['thriller'], [], true],
  ['light', [], ['scifi'], ['humour'], true],
  ['light', [], ['graphic_novel'], ['humour', 'holocaust'], false],
  ['light', ['funny'], ['horror'], [], true],
  ['tearjerker', [], ['literary'], [], false],
  ['tearjerker', [], ['literary'], ['grief'], true],
])('decides whether the mood %s fits a work with moods %j, genres %j and tags %j: %s', (mood, moods, genres, tags, fits) => {
  expect(fitsMood(mood, { moods, genres, tags })).toBe(fits)
})

import { fnv1a32 } from '@contract/colours'
import type { Genre } from '@contract/keys'
import type { Id } from '@contract/records'

/** What makes works alike. */
export interface Traits {
  genres: readonly Genre[]
  authors: readonly Id[]
  tags: readonly string[]
}

const countCommon = <Item>(a: readonly Item[], b: readonly Item[]) => a.filter(item => b.includes(item)).length

/** They tell of a book's age and standing, not of what it is like: Candide is no second Dracula. */
const vagueGenres: readonly Genre[] = ['classics', 'literary']

/** Whoever loves a thriller hasn't asked for a manga. */
const formatGenres: readonly Genre[] = ['graphic_novel', 'poetry']

/** They share two genres, or the only one that one of them has. Vague ones must be all that both have. */
function areSimilar({ genres: a }: Pick<Traits, 'genres'>, { genres: b }: Pick<Traits, 'genres'>): boolean {
  const shared = a.filter(genre => b.includes(genre))
  const differInFormat = formatGenres.some(format => a.includes(format) !== b.includes(format))
  if (!shared.length || differInFormat) return false
  if (shared.every(genre => vagueGenres.includes(genre))) return shared.length === Math.max(a.length, b.length)
  return shared.length > 1 || Math.min(a.length, b.length) === 1
}

/** By the genres in common. Of as many, an old book is nearer to an old one, and a new one to a new one. */
const genreSimilarity = (a: readonly Genre[], b: readonly Genre[]) =>
  countCommon(a, b) + (a.includes('classics') === b.includes('classics') ? 0.5 : 0)

/** What more books than these have in common tells little. */
const maxBooksPerTag = 30

type RatedWork = Traits & { rating: number | null }

/**
 * Finds the book that a work is most like, among any number of them. Often many are as good. Then each work has its
 * own, so that no book speaks for everything, and has the same one each time.
 */
export class SimilarityIndex<Book extends RatedWork> {
  private readonly byAuthor = new Map<Id, Book[]>()
  private readonly byTag = new Map<string, Book[]>()
  private readonly byGenres = new Map<string, Book[]>()
  /** The books nearest to a set of genres, in groups with the same ones. */
  private readonly nearestCache = new Map<string, Book[][]>()

  constructor(books: readonly Book[]) {
    for (const book of books) {
      for (const author of book.authors) appendTo(this.byAuthor, author, book)
      for (const tag of book.tags) appendTo(this.byTag, tag, book)
      appendTo(this.byGenres, book.genres.join(), book)
    }
  }

  /** Whether any book is like a work: far quicker than to find the one that is most like it. */
  hasSimilar(work: Omit<Traits, 'tags'>): boolean {
    return work.authors.some(author => this.byAuthor.has(author)) || this.findNearest(work).length > 0
  }

  /** By the same author first, then with most genres in common, then with most tags, then a well rated one. */
  findMostSimilar(work: Traits & { id: Id }): Book | null {
    const countCommonTags = (book: Book) => countCommon(book.tags, work.tags)
    const bySameAuthor = work.authors.flatMap(author => this.byAuthor.get(author) ?? [])
    if (bySameAuthor.length) {
      const closestInGenre = withHighest(bySameAuthor, book => countCommon(book.genres, work.genres))
      return pickFor(work.id, withHighest(closestInGenre, countCommonTags))
    }
    const nearest = this.findNearest(work)
    const isNearest = ({ genres }: Book) => nearest.includes(this.byGenres.get(genres.join()) ?? [])
    const withSharedTag = work.tags.map(tag => this.byTag.get(tag) ?? [])
      .filter(books => books.length <= maxBooksPerTag).flat().filter(isNearest)
    return pickFor(work.id, withSharedTag.length ? withHighest(withSharedTag, countCommonTags) : nearest.flat())
  }

  private findNearest({ genres }: Pick<Traits, 'genres'>): Book[][] {
    const key = genres.join()
    const cached = this.nearestCache.get(key)
    if (cached) return cached
    const similar = [...this.byGenres.values()].filter(([book]) => book && areSimilar(book, { genres }))
    const nearest = withHighest(similar, ([book]) => genreSimilarity(book?.genres ?? [], genres))
    this.nearestCache.set(key, nearest)
    return nearest
  }
}

function appendTo<Key, Book>(lists: Map<Key, Book[]>, key: Key, book: Book) {
  const list = lists.get(key)
  if (list) list.push(book)
  else lists.set(key, [book])
}

/** Those for which a figure is highest. */
function withHighest<Item>(items: readonly Item[], scoreOf: (item: Item) => number): Item[] {
  const scores = items.map(scoreOf)
  const highest = Math.max(...scores)
  return items.filter((_, index) => scores[index] === highest)
}

function pickFor<Book extends RatedWork>(workId: Id, books: readonly Book[]): Book | null {
  const wellRated = books.filter(({ rating }) => (rating ?? 0) >= 4)
  const choices = wellRated.length ? wellRated : books
  return choices[fnv1a32(workId) % choices.length] ?? null
}

import { fnv1a32 } from '@contract/colours'
import type { Genre } from '@contract/keys'
import type { Id } from '@contract/records'

/** The properties by which works are compared. */
export interface Traits { genres: readonly Genre[], authors: readonly Id[], tags: readonly string[] }

const countCommon = <Item>(a: readonly Item[], b: readonly Item[]) => a.filter(item => b.includes(item)).length

/** Genres that say little about the content: both Candide and Dracula are classics, but they aren't similar. */
const vagueGenres: readonly Genre[] = ['classics', 'literary']

/** Genres that are formats. Works of different formats are never similar, such as a thriller and a manga. */
const formatGenres: readonly Genre[] = ['graphic_novel', 'poetry']

/** Similar works share two genres, or the only genre of one. If they share only vague genres, all must match. */
function areSimilar({ genres: a }: Pick<Traits, 'genres'>, { genres: b }: Pick<Traits, 'genres'>): boolean {
  const shared = a.filter(genre => b.includes(genre))
  const differInFormat = formatGenres.some(format => a.includes(format) !== b.includes(format))
  if (!shared.length || differInFormat) return false
  if (shared.every(genre => vagueGenres.includes(genre))) return shared.length === Math.max(a.length, b.length)
  return shared.length > 1 || Math.min(a.length, b.length) === 1
}

/** Counts the genres that both have. In a tie, classics are closer to classics, and other books to other ones. */
const genreSimilarity = (a: readonly Genre[], b: readonly Genre[]) =>
  countCommon(a, b) + (a.includes('classics') === b.includes('classics') ? 0.5 : 0)

/** Tags shared by more books than this say little, so they are ignored. */
const maxBooksPerTag = 30

type RatedWork = Traits & { rating: number | null }

/**
 * Finds the book that is most similar to a work. If several books are equally similar, the work's id selects one, so
 * that the choice varies between works but is always the same for one work.
 */
export class SimilarityIndex<Book extends RatedWork> {
  private readonly byAuthor = new Map<Id, Book[]>()
  private readonly byTag = new Map<string, Book[]>()
  private readonly byGenres = new Map<string, Book[]>()
  /** The most similar books for each combination of genres, grouped by their own genres. */
  private readonly nearestGroupsCache = new Map<string, Book[][]>()

  constructor(books: readonly Book[]) {
    for (const book of books) {
      for (const author of book.authors) appendTo(this.byAuthor, author, book)
      for (const tag of book.tags) appendTo(this.byTag, tag, book)
      appendTo(this.byGenres, book.genres.join(), book)
    }
  }

  /** Whether any book is similar to a work. Much faster than `findMostSimilar`. */
  hasSimilar(work: Omit<Traits, 'tags'>): boolean {
    return work.authors.some(author => this.byAuthor.has(author)) || this.findNearestGroups(work).length > 0
  }

  /** Prefers the same author, then the most genres in common, then the most tags in common, then a good rating. */
  findMostSimilar(work: Traits & { id: Id }): Book | null {
    const countCommonTags = (book: Book) => countCommon(book.tags, work.tags)
    const bySameAuthor = work.authors.flatMap(author => this.byAuthor.get(author) ?? [])
    if (bySameAuthor.length) {
      const closestInGenre = withHighest(bySameAuthor, book => countCommon(book.genres, work.genres))
      return pickFor(work.id, withHighest(closestInGenre, countCommonTags))
    }
    const nearestGroups = this.findNearestGroups(work)
    const isInNearestGroup = ({ genres }: Book) => nearestGroups.includes(this.byGenres.get(genres.join()) ?? [])
    const withSharedTag = work.tags.map(tag => this.byTag.get(tag) ?? [])
      .filter(books => books.length <= maxBooksPerTag).flat().filter(isInNearestGroup)
    return pickFor(work.id, withSharedTag.length ? withHighest(withSharedTag, countCommonTags) : nearestGroups.flat())
  }

  private findNearestGroups({ genres }: Pick<Traits, 'genres'>): Book[][] {
    const key = genres.join()
    const cachedGroups = this.nearestGroupsCache.get(key)
    if (cachedGroups) return cachedGroups
    const similarGroups = [...this.byGenres.values()].filter(([book]) => book && areSimilar(book, { genres }))
    const nearestGroups = withHighest(similarGroups, ([book]) => genreSimilarity(book?.genres ?? [], genres))
    this.nearestGroupsCache.set(key, nearestGroups)
    return nearestGroups
  }
}

export function appendTo<Key, Book>(lists: Map<Key, Book[]>, key: Key, book: Book) {
  const list = lists.get(key)
  if (list) list.push(book)
  else lists.set(key, [book])
}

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

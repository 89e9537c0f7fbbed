import { fnv1a32 } from '@contract/colours'
import type { Genre } from '@contract/keys'
import type { Id } from '@contract/records'

/** What makes works alike. */
export interface Traits {
  genres: readonly Genre[]
  authors: readonly Id[]
  tags: readonly string[]
}

const inCommon = <Thing>(a: readonly Thing[], b: readonly Thing[]) => a.filter(thing => b.includes(thing)).length

/** They tell of a book's age and standing, not of what it is like: Candide is no second Dracula. */
const vague: readonly Genre[] = ['classics', 'literary']

/** Whoever loves a thriller hasn't asked for a manga. */
const forms: readonly Genre[] = ['graphic_novel', 'poetry']

/** They share two genres, or the only one that one of them has. Vague ones must be all that both have. */
function areAlike({ genres: a }: Pick<Traits, 'genres'>, { genres: b }: Pick<Traits, 'genres'>): boolean {
  const shared = a.filter(genre => b.includes(genre))
  if (!shared.length || forms.some(form => a.includes(form) !== b.includes(form))) return false
  if (shared.every(genre => vague.includes(genre))) return shared.length === Math.max(a.length, b.length)
  return shared.length > 1 || Math.min(a.length, b.length) === 1
}

/** By the genres in common. Of as many, an old book is nearer to an old one, and a new one to a new one. */
const nearness = (a: readonly Genre[], b: readonly Genre[]) =>
  inCommon(a, b) + (a.includes('classics') === b.includes('classics') ? 0.5 : 0)

/** What more books than these have in common tells little. */
const fewBooks = 30

type Rated = Traits & { rating: number | null }

/**
 * Finds the book that a work is most like, among any number of them. Often many are as good. Then each work has its
 * own, so that no book speaks for everything, and has the same one each time.
 */
export class SimilarityIndex<Book extends Rated> {
  private readonly byAuthor = new Map<Id, Book[]>()
  private readonly byTag = new Map<string, Book[]>()
  private readonly byGenres = new Map<string, Book[]>()
  /** The books nearest to a set of genres, in groups with the same ones. */
  private readonly nearest = new Map<string, Book[][]>()

  constructor(books: readonly Book[]) {
    for (const book of books) {
      for (const author of book.authors) note(this.byAuthor, author, book)
      for (const tag of book.tags) note(this.byTag, tag, book)
      note(this.byGenres, book.genres.join(), book)
    }
  }

  /** Whether any book is like a work: far quicker than to find the one that is most like it. */
  hasSimilar(work: Omit<Traits, 'tags'>): boolean {
    return work.authors.some(author => this.byAuthor.has(author)) || this.nearestTo(work).length > 0
  }

  /** By the same author first, then with most genres in common, then with most tags, then a well rated one. */
  findMostSimilar(work: Traits & { id: Id }): Book | null {
    const byAuthor = work.authors.flatMap(author => this.byAuthor.get(author) ?? [])
    if (byAuthor.length) {
      const nearest = withMost(byAuthor, book => inCommon(book.genres, work.genres))
      return chosenBy(work.id, withMost(nearest, book => inCommon(book.tags, work.tags)))
    }
    const nearest = this.nearestTo(work)
    const tagged = work.tags.map(tag => this.byTag.get(tag) ?? []).filter(({ length }) => length <= fewBooks).flat()
      .filter(({ genres }) => nearest.includes(this.byGenres.get(genres.join()) ?? []))
    return chosenBy(work.id, tagged.length ? withMost(tagged, book => inCommon(book.tags, work.tags)) : nearest.flat())
  }

  private nearestTo({ genres }: Pick<Traits, 'genres'>): Book[][] {
    const key = genres.join()
    const known = this.nearest.get(key)
    if (known) return known
    const alike = [...this.byGenres.values()].filter(([book]) => book && areAlike(book, { genres }))
    const found = withMost(alike, ([book]) => nearness(book?.genres ?? [], genres))
    this.nearest.set(key, found)
    return found
  }
}

function note<Key, Book>(books: Map<Key, Book[]>, key: Key, book: Book) {
  const known = books.get(key)
  if (known) known.push(book)
  else books.set(key, [book])
}

/** Those for which a figure is highest. */
function withMost<Thing>(things: readonly Thing[], figure: (thing: Thing) => number): Thing[] {
  const figures = things.map(figure)
  const most = Math.max(...figures)
  return things.filter((_, place) => figures[place] === most)
}

function chosenBy<Book extends Rated>(id: Id, books: readonly Book[]): Book | null {
  const liked = books.filter(({ rating }) => (rating ?? 0) >= 4)
  const best = liked.length ? liked : books
  return best[fnv1a32(id) % best.length] ?? null
}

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

/** They share two genres, or the only one that one of them has. Vague ones must be all that both have. */
function areAlike({ genres: a }: Pick<Traits, 'genres'>, { genres: b }: Pick<Traits, 'genres'>): boolean {
  const shared = a.filter(genre => b.includes(genre))
  if (!shared.length) return false
  if (shared.every(genre => vague.includes(genre))) return shared.length === Math.max(a.length, b.length)
  return shared.length > 1 || Math.min(a.length, b.length) === 1
}

/** What more books than these have in common tells little. */
const fewBooks = 30

/** Finds the book that a work is most like, among any number of them. The best rated book comes first. */
export class Likeness<Book extends Traits> {
  private readonly placesByAuthor = new Map<Id, number[]>()
  private readonly placesByTag = new Map<string, number[]>()
  /** Of books with the same genres only the first is looked at, besides those that share a tag with the work. */
  private readonly firstByGenres = new Map<string, Book>()
  private readonly foundByGenres = new Map<string, Book | null>()

  constructor(private readonly books: readonly Book[]) {
    books.forEach((book, place) => {
      for (const author of book.authors) note(this.placesByAuthor, author, place)
      for (const tag of book.tags) note(this.placesByTag, tag, place)
      const genres = book.genres.join()
      if (!this.firstByGenres.has(genres)) this.firstByGenres.set(genres, book)
    })
  }

  /** Whether any book is like a work: far quicker than to find the one that is most like it. */
  has(work: Omit<Traits, 'tags'>): boolean {
    return work.authors.some(author => this.placesByAuthor.has(author)) || !!this.mostLikeByGenres(work)
  }

  /** By the same author first, then with most genres in common, then with most tags, then the best rated. */
  mostLike(work: Traits): Book | null {
    const byAuthor = this.booksAt(work.authors.flatMap(author => this.placesByAuthor.get(author) ?? []))
    if (byAuthor.length) return closest(work, byAuthor)

    const byGenres = this.mostLikeByGenres(work)
    if (!byGenres) return null
    const places = work.tags.map(tag => this.placesByTag.get(tag) ?? []).filter(({ length }) => length <= fewBooks)
    return closest(work, [...this.booksAt(places.flat()).filter(book => areAlike(book, work)), byGenres])
  }

  private mostLikeByGenres(work: Omit<Traits, 'tags'>): Book | null {
    const genres = work.genres.join()
    if (!this.foundByGenres.has(genres)) {
      const alike = [...this.firstByGenres.values()].filter(book => areAlike(book, work))
      this.foundByGenres.set(genres, closest({ ...work, tags: [] }, alike))
    }
    return this.foundByGenres.get(genres) ?? null
  }

  private booksAt(places: number[]): Book[] {
    return places.sort((a, b) => a - b).flatMap(place => this.books[place] ?? [])
  }
}

function note<Key>(places: Map<Key, number[]>, key: Key, place: number) {
  const known = places.get(key)
  if (known) known.push(place)
  else places.set(key, [place])
}

/** The first of those that have most in common with a work. */
function closest<Book extends Traits>(work: Traits, books: readonly Book[]): Book | null {
  const likeness = books.map(book => 1000 * inCommon(book.genres, work.genres) + inCommon(book.tags, work.tags))
  return books[likeness.indexOf(Math.max(...likeness))] ?? null
}

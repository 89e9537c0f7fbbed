import type { Genre } from '@contract/keys'
import type { Id } from '@contract/records'

/** What makes works alike. */
export interface Traits {
  genres: readonly Genre[]
  authors: readonly Id[]
}

const inCommon = (a: Traits, b: Traits) => a.genres.filter(genre => b.genres.includes(genre)).length

/** They share two genres, or the only one that one of them has. */
function areAlike(a: Traits, b: Traits): boolean {
  const shared = inCommon(a, b)
  return shared > 1 || (shared === 1 && Math.min(a.genres.length, b.genres.length) === 1)
}

/** Finds the book that a work is most like, among any number of them. The best rated book comes first. */
export class Likeness<Book extends Traits> {
  private readonly placesByAuthor = new Map<Id, number[]>()
  /** Of books with the same genres only the first can ever be named. */
  private readonly firstByGenres = new Map<string, Book>()
  private readonly foundByGenres = new Map<string, Book | null>()

  constructor(private readonly books: readonly Book[]) {
    books.forEach((book, place) => {
      for (const author of book.authors) {
        this.placesByAuthor.set(author, [...this.placesByAuthor.get(author) ?? [], place])
      }
      const genres = book.genres.join()
      if (!this.firstByGenres.has(genres)) this.firstByGenres.set(genres, book)
    })
  }

  /** By the same author first, then with most genres in common, then the best rated. */
  mostLike(work: Traits): Book | null {
    const places = work.authors.flatMap(author => this.placesByAuthor.get(author) ?? [])
    if (places.length) return closest(work, places.sort((a, b) => a - b).flatMap(place => this.books[place] ?? []))

    const genres = work.genres.join()
    if (!this.foundByGenres.has(genres)) {
      const alike = [...this.firstByGenres.values()].filter(book => areAlike(book, work))
      this.foundByGenres.set(genres, closest(work, alike))
    }
    return this.foundByGenres.get(genres) ?? null
  }
}

function closest<Book extends Traits>(work: Traits, books: readonly Book[]): Book | null {
  const most = Math.max(...books.map(book => inCommon(book, work)))
  return books.find(book => inCommon(book, work) === most) ?? null
}

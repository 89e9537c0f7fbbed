import { genres as allGenres, type Genre, type Status } from '@contract/keys'
import type { Id, Reason } from '@contract/records'
import { Likeness, type Traits } from './likeness'

/** A work that the reader has on a shelf, rated, or wants to see less of. */
export interface KnownWork extends Traits {
  id: Id
  title: string
  /** Null: on no shelf. */
  status: Status | null
  rating: number | null
  lessLike: boolean
}

/** How much somebody likes each of some things. */
class Liking<Thing> {
  private readonly weights = new Map<Thing, number>()

  add(things: readonly Thing[], weight: number) {
    for (const thing of things) this.weights.set(thing, (this.weights.get(thing) ?? 0) + weight)
  }

  /** The hundredth crime novel tells less than the second: else whoever reads much gets nothing but the one genre. */
  of = (thing: Thing): number => {
    const weight = this.weights.get(thing) ?? 0
    return Math.sign(weight) * Math.log2(1 + Math.abs(weight))
  }

  /** Best first. */
  get liked(): Thing[] {
    return [...this.weights].filter(([, weight]) => weight > 0).sort((a, b) => b[1] - a[1]).map(([thing]) => thing)
  }
}

const sum = (numbers: number[]) => numbers.reduce((total, number) => total + number, 0)

/** Books that were read, or at least begun; a rated one on no shelf was read elsewhere. */
const isRead = ({ status, rating }: KnownWork) =>
  status ? ['read', 'reading', 'paused'].includes(status) : rating !== null

/** What a reader likes, by the books they have, rated and turned down. */
export class Taste {
  private readonly genres = new Liking<Genre>()
  private readonly authors = new Liking<Id>()
  private readonly tags = new Liking<string>()
  private readonly read: Likeness<KnownWork>
  private readonly pile: Likeness<KnownWork>

  constructor(readonly favourites: readonly Genre[], readonly works: readonly KnownWork[]) {
    this.genres.add(favourites, 3)
    for (const work of works) this.weigh(work)
    const liked = works.filter(({ rating }) => rating === null || rating > 2)
    this.read = new Likeness(liked.filter(isRead))
    this.pile = new Likeness(liked.filter(({ status }) => status === 'tbr'))
  }

  /** Neither genres nor books: nobody can say yet what suits the reader. */
  get isUnknown(): boolean {
    return !this.favourites.length && !this.works.length
  }

  private weigh({ genres, authors, tags, status, rating, lessLike }: KnownWork) {
    const owned = status ? 1 : 0
    const liked = rating !== null && rating >= 4 ? 1 : rating !== null && rating <= 2 ? -1 : 0
    const less = lessLike ? 1 : 0
    this.genres.add(genres, owned + 2 * liked - 3 * less)
    this.tags.add(tags, owned + 2 * liked - 3 * less)
    this.authors.add(authors, owned + 4 * liked - 4 * less)
  }

  /** Two liked genres are worth more than one, and an unknown one beside it takes some away. */
  genreScore(genres: readonly Genre[]): number {
    return sum(genres.map(this.genres.of)) / Math.sqrt(Math.max(1, genres.length))
  }

  /** Works from elsewhere have a dozen tags and more, ours two or three. */
  score({ genres, authors, tags }: Traits): number {
    const byTags = sum(tags.map(this.tags.of)) / Math.max(3, tags.length)
    return this.genreScore(genres) + sum(authors.map(this.authors.of)) + byTags
  }

  get likedAuthors(): Id[] {
    return this.authors.liked
  }

  get likedTags(): string[] {
    return this.tags.liked
  }

  /** Main genres of own books, most books first, then favourites; none for a reader without books. */
  get shelfGenres(): Genre[] {
    const own = this.works.filter(({ status }) => status)
    if (!own.length) return []
    const books = new Map<Genre, number>(this.favourites.map(genre => [genre, 0]))
    for (const [main] of own.map(({ genres }) => genres)) if (main) books.set(main, (books.get(main) ?? 0) + 1)
    return allGenres.filter(genre => books.has(genre)).sort((a, b) => (books.get(b) ?? 0) - (books.get(a) ?? 0))
  }

  /** Those that they chose, else those of their books. */
  get ownGenres(): readonly Genre[] {
    return this.favourites.length ? this.favourites : this.shelfGenres
  }

  /** Whether an own book speaks for a work. */
  hasLike = (work: Omit<Traits, 'tags'>): boolean => this.read.has(work) || this.pile.has(work)

  /** The own book that speaks for a work: one that was read, else one on the pile; never one that was no pleasure. */
  mostLike(work: Traits & { id: Id }): KnownWork | null {
    return this.read.mostLike(work) ?? this.pile.mostLike(work)
  }

  /** The reason that an own book gives. */
  reason(work: Traits & { id: Id }): Reason | null {
    const book = this.mostLike(work)
    return book && { kind: book.status === 'tbr' ? 'like_tbr' : 'because_read', work: { title: book.title } }
  }
}

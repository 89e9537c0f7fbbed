import { genres as allGenres, type Genre, type Status } from '@contract/keys'
import type { Id, Reason } from '@contract/records'
import { SimilarityIndex, type Traits } from './similarityIndex'

/** A work that the reader has on a shelf, rated, or wants to see less of. */
export interface ReaderWork extends Traits {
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
const isRead = ({ status, rating }: ReaderWork) =>
  status ? ['read', 'reading', 'paused'].includes(status) : rating !== null

/** What a reader likes, by the books they have, rated and turned down. */
export class Taste {
  private readonly genres = new Liking<Genre>()
  private readonly authors = new Liking<Id>()
  private readonly tags = new Liking<string>()
  private readonly read: SimilarityIndex<ReaderWork>
  private readonly pile: SimilarityIndex<ReaderWork>

  constructor(readonly favourites: readonly Genre[], readonly works: readonly ReaderWork[]) {
    this.genres.add(favourites, 3)
    for (const work of works) this.weigh(work)
    const liked = works.filter(({ rating }) => rating === null || rating > 2)
    this.read = new SimilarityIndex(liked.filter(isRead))
    this.pile = new SimilarityIndex(liked.filter(({ status }) => status === 'tbr'))
  }

  /** Neither genres nor books: nobody can say yet what suits the reader. */
  get isUnknown(): boolean {
    return !this.favourites.length && !this.works.length
  }

  private weigh({ genres, authors, tags, status, rating, lessLike }: ReaderWork) {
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
  get preferredGenres(): readonly Genre[] {
    return this.favourites.length ? this.favourites : this.shelfGenres
  }

  /** Whether an own book speaks for a work. */
  hasSimilar = (work: Omit<Traits, 'tags'>): boolean => this.read.hasSimilar(work) || this.pile.hasSimilar(work)

  /** The own book that speaks for a work: one that was read, else one on the pile; never one that was no pleasure. */
  findMostSimilar(work: Traits & { id: Id }): ReaderWork | null {
    return this.read.findMostSimilar(work) ?? this.pile.findMostSimilar(work)
  }

  /** The reason that an own book gives. */
  reason(work: Traits & { id: Id }): Reason | null {
    const book = this.findMostSimilar(work)
    return book && { kind: book.status === 'tbr' ? 'like_tbr' : 'because_read', work: { title: book.title } }
  }
}

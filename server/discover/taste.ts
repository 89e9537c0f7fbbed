import { genres as allGenres, type Genre, type Status } from '@contract/keys'
import type { Id, Reason } from '@contract/records'
import { SimilarityIndex, type Traits } from './similarityIndex'

/** A work that the reader has put on a shelf, rated or dismissed. */
export interface ReaderWork extends Traits {
  id: Id
  title: string
  /** Null if the work is on no shelf. */
  status: Status | null
  rating: number | null
  lessLike: boolean
}

/** Weights of genres, authors or tags. A reader likes those with a positive weight. */
class Preferences<Item> {
  private readonly weights = new Map<Item, number>()

  add(items: readonly Item[], weight: number) {
    for (const item of items) this.weights.set(item, (this.weights.get(item) ?? 0) + weight)
  }

  /** Dampens large weights. Otherwise, a reader of a hundred crime novels would get tips of no other genre. */
  scoreOf = (item: Item): number => {
    const weight = this.weights.get(item) ?? 0
    return Math.sign(weight) * Math.log2(1 + Math.abs(weight))
  }

  /** The liked items, best first. */
  get liked(): Item[] {
    return [...this.weights].filter(([, weight]) => weight > 0).sort((a, b) => b[1] - a[1]).map(([item]) => item)
  }
}

const sum = (numbers: number[]) => numbers.reduce((total, number) => total + number, 0)

/** Whether the reader has begun the book and not given it up. A rated book on no shelf counts as read. */
const isRead = ({ status, rating }: ReaderWork) =>
  status ? ['read', 'reading', 'paused'].includes(status) : rating !== null

/** A reader's taste, based on favourite genres and on the books they own, rated or dismissed. */
export class Taste {
  private readonly genres = new Preferences<Genre>()
  readonly authors = new Preferences<Id>()
  readonly tags = new Preferences<string>()
  private readonly readBooks: SimilarityIndex<ReaderWork>
  private readonly tbrBooks: SimilarityIndex<ReaderWork>

  constructor(readonly favourites: readonly Genre[], readonly works: readonly ReaderWork[]) {
    this.genres.add(favourites, 3)
    for (const work of works) this.learnFrom(work)
    const notDisliked = works.filter(({ rating }) => rating === null || rating > 2)
    this.readBooks = new SimilarityIndex(notDisliked.filter(isRead))
    this.tbrBooks = new SimilarityIndex(notDisliked.filter(({ status }) => status === 'tbr'))
  }

  /** Whether there are neither favourite genres nor books to judge by. */
  get isUnknown(): boolean {
    return !this.favourites.length && !this.works.length
  }

  private learnFrom({ genres, authors, tags, status, rating, lessLike }: ReaderWork) {
    const isLiked = rating !== null && rating >= 4
    const isDisliked = rating !== null && rating <= 2
    const shelfWeight = status === null ? 0 : 1
    const opinion = Number(isLiked) - Number(isDisliked)
    const contentWeight = shelfWeight + 2 * opinion - (lessLike ? 3 : 0)
    this.genres.add(genres, contentWeight)
    this.tags.add(tags, contentWeight)
    this.authors.add(authors, shelfWeight + 4 * opinion - (lessLike ? 4 : 0))
  }

  /** Two liked genres score higher than one. An additional genre without a weight lowers the score. */
  genreScore(genres: readonly Genre[]): number {
    return sum(genres.map(this.genres.scoreOf)) / Math.sqrt(Math.max(1, genres.length))
  }

  /** Uses the average of the tags, since works from the outside catalogue have a dozen, and others two or three. */
  score({ genres, authors, tags }: Traits): number {
    const tagScore = sum(tags.map(this.tags.scoreOf)) / Math.max(3, tags.length)
    return this.genreScore(genres) + sum(authors.map(this.authors.scoreOf)) + tagScore
  }

  /** Main genres of the reader's books, most frequent first, then other favourites. Empty without books. */
  get shelfGenres(): Genre[] {
    const ownBooks = this.works.filter(({ status }) => status)
    if (!ownBooks.length) return []
    const counts = new Map<Genre, number>(this.favourites.map(genre => [genre, 0]))
    for (const { genres: [mainGenre] } of ownBooks) {
      if (mainGenre) counts.set(mainGenre, (counts.get(mainGenre) ?? 0) + 1)
    }
    return allGenres.filter(genre => counts.has(genre)).sort((a, b) => (counts.get(b) ?? 0) - (counts.get(a) ?? 0))
  }

  /** The favourite genres that the reader has chosen, or else those of their books. */
  get preferredGenres(): readonly Genre[] {
    return this.favourites.length ? this.favourites : this.shelfGenres
  }

  /** Whether the reader has a similar book that they don't dislike. */
  hasSimilar = (work: Omit<Traits, 'tags'>): boolean => this.readBooks.hasSimilar(work) || this.tbrBooks.hasSimilar(work)

  /** Finds the reader's most similar book, if possible one that they have read. Disliked books don't count. */
  findMostSimilar(work: Traits & { id: Id }): ReaderWork | null {
    return this.readBooks.findMostSimilar(work) ?? this.tbrBooks.findMostSimilar(work)
  }

  /** Names the reader's most similar book as the reason for a tip. */
  findReason(work: Traits & { id: Id }): Reason | null {
    const book = this.findMostSimilar(work)
    return book && { kind: book.status === 'tbr' ? 'like_tbr' : 'because_read', work: { title: book.title } }
  }
}

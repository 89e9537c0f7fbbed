import { genres as allGenres, type DiscoverMood, type Genre, type Mood, type Season, type Status } from '@contract/keys'
import type { Id } from '@contract/records'

/** What makes works alike or well liked. */
export interface Traits {
  genres: readonly Genre[]
  authors: readonly Id[]
}

/** A work that the reader has on a shelf, rated, or wants to see less of. */
export interface KnownWork extends Traits {
  id: Id
  title: string
  /** Null: on no shelf. */
  status: Status | null
  rating: number | null
  lessLike: boolean
}

export const moodsOf: Record<DiscoverMood, { moods: Mood[], genres: Genre[] }> = {
  cozy: { moods: ['relaxing', 'hopeful'], genres: ['cozy_fantasy', 'feelgood'] },
  tense: { moods: ['tense', 'dark'], genres: ['thriller', 'horror'] },
  tearjerker: { moods: ['sad', 'emotional'], genres: ['literary'] },
  romantic: { moods: ['romantic'], genres: ['romance', 'romantasy', 'dark_romance'] },
  mysterious: { moods: ['mysterious'], genres: ['crime'] },
  light: { moods: ['lighthearted', 'funny'], genres: ['feelgood', 'graphic_novel'] },
}

export const seasonGenres: Record<Season, Genre[]> = {
  winter: ['cozy_fantasy', 'classics', 'crime'],
  spring: ['romance', 'feelgood', 'poetry'],
  summer: ['feelgood', 'thriller', 'young_adult'],
  autumn: ['horror', 'fantasy', 'historical'],
}

export const share = <T>(a: readonly T[], b: readonly T[]) => a.some(item => b.includes(item))

/** By what readers named; where nobody has named a mood, by genre. */
export function fitsMood(mood: DiscoverMood, named: readonly Mood[], genres: readonly Genre[]): boolean {
  return named.length ? share(named, moodsOf[mood].moods) : share(genres, moodsOf[mood].genres)
}

export function pairsOf(genres: readonly Genre[]): Genre[][] {
  return genres.flatMap((a, index) => genres.slice(index + 1).map(b => [a, b].sort()))
}

/** Two works are alike when they have one of these in common: an author, or a pair of genres. */
function likenesses({ genres, authors }: Traits): string[] {
  return [...authors, ...pairsOf(genres).map(pair => pair.join(' '))]
}

interface Comparable {
  work: KnownWork
  likenesses: readonly string[]
}

/** Finds the first of some works that another one is like, however many there are. */
class Resemblance {
  private readonly places = new Map<string, number>()

  constructor(private readonly works: readonly Comparable[]) {
    works.forEach(({ likenesses }, place) => {
      for (const likeness of likenesses) if (!this.places.has(likeness)) this.places.set(likeness, place)
    })
  }

  firstLike(work: Traits): KnownWork | null {
    const places = likenesses(work).flatMap(likeness => this.places.get(likeness) ?? [])
    return this.works[Math.min(...places)]?.work ?? null
  }
}

/** What a reader likes, by the books they have, rated and turned down. */
export class Taste {
  private readonly genres = new Map<Genre, number>()
  private readonly authors = new Map<Id, number>()
  private readonly read: Resemblance
  private readonly pile: Resemblance
  private readonly shelf: Resemblance

  constructor(readonly favourites: readonly Genre[], readonly works: readonly KnownWork[]) {
    for (const genre of favourites) this.genres.set(genre, 3)
    for (const work of works) this.weigh(work)
    const onShelf = works.filter(({ status }) => status).sort((a, b) => (b.rating ?? 0) - (a.rating ?? 0))
      .map(work => ({ work, likenesses: likenesses(work) }))
    this.shelf = new Resemblance(onShelf)
    this.read = new Resemblance(onShelf.filter(({ work }) => work.status === 'read'))
    this.pile = new Resemblance(onShelf.filter(({ work }) => work.status === 'tbr'))
  }

  private weigh({ genres, authors, status, rating, lessLike }: KnownWork) {
    const owned = status ? 1 : 0
    const liked = rating !== null && rating >= 4 ? 1 : rating !== null && rating <= 2 ? -1 : 0
    const less = lessLike ? 1 : 0
    add(this.genres, genres, owned + 2 * liked - 3 * less)
    add(this.authors, authors, owned + 4 * liked - 4 * less)
  }

  genreScore(genres: readonly Genre[]): number {
    return genres.reduce((sum, genre) => sum + (this.genres.get(genre) ?? 0), 0) / Math.max(1, genres.length)
  }

  score({ genres, authors }: Traits, averageRating: number | null): number {
    const byAuthor = authors.reduce((sum, author) => sum + (this.authors.get(author) ?? 0), 0)
    return this.genreScore(genres) + byAuthor + (averageRating ?? 3)
  }

  /** The authors that raise a work most, best first. */
  get likedAuthors(): Id[] {
    return [...this.authors].filter(([, weight]) => weight > 0).sort((a, b) => b[1] - a[1]).map(([author]) => author)
  }

  /** Main genres of own books, most books first, then favourites; none for a reader without books. */
  get shelfGenres(): Genre[] {
    const own = this.works.filter(({ status }) => status)
    if (!own.length) return []
    const books = new Map<Genre, number>(this.favourites.map(genre => [genre, 0]))
    add(books, own.flatMap(({ genres }) => genres.slice(0, 1)), 1)
    return allGenres.filter(genre => books.has(genre)).sort((a, b) => (books.get(b) ?? 0) - (books.get(a) ?? 0))
  }

  /** The best rated own book that is like a work: any, one that was read, one on the pile. */
  resembling = (work: Traits) => this.shelf.firstLike(work)
  likeRead = (work: Traits) => this.read.firstLike(work)
  likePile = (work: Traits) => this.pile.firstLike(work)
}

function add<Key>(weights: Map<Key, number>, keys: readonly Key[], weight: number) {
  for (const key of keys) weights.set(key, (weights.get(key) ?? 0) + weight)
}

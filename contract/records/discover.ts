/*
 * Describes the data for book recommendations. A tip wraps a `Book` with an optional reason and
 * entries about friends, and the page groups such tips into sections, with bestsellers adding a
 * rank and the reader's own status.
 */
import type { Genre, ReasonKind, Status } from '../keys'
import type { Person } from './account'
import type { AuthorRef, Book, CoverView } from './books'
import type { Day, Id } from './values'

/**
 * The type doesn't tie the optional fields to `kind`, so code must check that a field is present
 * before using it.
 */
export interface Reason {
  kind: ReasonKind
  genres?: Genre[]
  work?: { title: string }
  rating?: number
}

export interface FriendEntry {
  user: Person
  kind: 'reading' | 'read' | 'rated' | 'wants' | 'recommended'
  page: number | null
  rating: number | null
}

export interface DiscoverTip {
  book: Book
  reason: Reason | null
  friends: FriendEntry[]
}

export interface BestsellerTip extends DiscoverTip {
  rank: number
  new: boolean
  genre: Genre | null
  myStatus: Status | null
  myUserBookId: Id | null
  myRating: number | null
}

export interface BestsellerLists {
  /** The general list has the genre null. */
  lists: { genre: Genre | null, books: BestsellerTip[] }[]
  updatedOn: Day
}

export interface DiscoverPage {
  forYou: DiscoverTip[]
  fromShelf: DiscoverTip[]
  friends: DiscoverTip[]
  /**
   * Null when there is no such section, unlike the plain lists, which can only be empty.
   */
  similar: { readers: number, tips: DiscoverTip[] } | null
  season: { tips: DiscoverTip[] }
  bestsellers: BestsellerLists | null
  rate: Book[]
  newReader: boolean
  genres: Genre[]
  hasFriends: boolean
  tbrCount: number
}

export interface DiscoverWhy {
  book: Book
  genres: Genre[]
  resembles: (CoverView & {
    work: { id: Id, title: string }
    authors: AuthorRef[]
    myRating: number | null
    status: Status
    sameAuthor: boolean
    sharedGenres: Genre[]
  }) | null
  friends: FriendEntry[]
  readersLikeYou: { rating: number, readers: number } | null
}

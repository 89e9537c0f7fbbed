import { createEventHook } from '@vueuse/core'
import type { Status } from '@contract/keys'
import type { Id, UserBook } from '@contract/records'

// Stores don't know each other. What concerns several is said here, and each store adds its own answer.

/** Somebody signed out, signed in or was erased: whatever belongs to the former reader goes. */
export const readerChanged = createEventHook<void>()

/** The server has dealt with a change to the reader's books: what was asked for before may not know of it. */
export const booksChanged = createEventHook<void>()

/** Something has changed on another device or in another window, or may have while nobody looked: ask again. */
export const changedElsewhere = createEventHook<void>()

/** Neither sees the other any more, and what was loaded before still tells of them. */
export const personBlocked = createEventHook<Id>()

/** A reading history has come in: what is known of shelves, years and months holds no longer. */
export const booksImported = createEventHook<void>()

/** Another language, or other topics to avoid: books that were found before are told of as they were. */
export const bookTextsChanged = createEventHook<void>()

export interface RemovedBook {
  userBookId: string
  /** Null when the book was never loaded here. */
  workId: string | null
}

/** A book leaves the library; whoever is told can still look it up there. */
export const bookRemoved = createEventHook<RemovedBook>()

export interface RatedBook {
  userBookId: string
  rating: number | null
}

/** A review from another device has told of the stars of its book. */
export const bookRated = createEventHook<RatedBook>()

export interface WorkStatusChange {
  workId: string
  /** Null for a work that the reader doesn't have. */
  status: Status | null
  /** Null also while the book is still on its way to the server. */
  userBookId: string | null
}

/** A work has another place with the reader: lists of works show it. */
export const workStatusChanged = createEventHook<WorkStatusChange>()

export interface BookStatusChange {
  book: UserBook
  /** Null for a book that has just been added, or begun again. */
  from: Status | null
}

/** The status of a book differs from what was known, also when a change of it is taken back. */
export const bookStatusChanged = createEventHook<BookStatusChange>()

import { createEventHook } from '@vueuse/core'
import type { Status } from '@contract/keys'
import type { Id, UserBook } from '@contract/records'

// Events for changes that affect several stores, so that these needn't import each other.

/** Fires when another reader signs in, or the reader signs out or deletes their account. Stores clear their data. */
export const readerChanged = createEventHook<void>()

/** Fires when the server has responded to a change of the reader's books. Earlier requests may return stale data. */
export const booksChanged = createEventHook<void>()

/** Fires when data has changed on another device or in another window, or may have. Visible data is refetched. */
export const refetchNeeded = createEventHook<void>()

/** Fires when the reader has blocked somebody, who must disappear from all loaded data. */
export const personBlocked = createEventHook<Id>()

/** Fires when an import has added books, which makes shelves, statistics and stamps stale. */
export const booksImported = createEventHook<void>()

/** Fires when the language or the topics to avoid have changed. Loaded books still have the former texts. */
export const bookTextsChanged = createEventHook<void>()

export interface RemovedBook {
  userBookId: string
  /** Null if the book was never loaded. */
  workId: string | null
}

/** Fires just before a book is removed from the library store, so that subscribers can still look it up. */
export const bookRemoved = createEventHook<RemovedBook>()

export interface RatedBook {
  userBookId: string
  rating: number | null
}

/** Fires when a review from another device has changed the rating of its book. */
export const bookRated = createEventHook<RatedBook>()

export interface WorkStatusChange {
  workId: string
  /** Null if the work isn't in the library. */
  status: Status | null
  /** Also null while the book is being added. */
  userBookId: string | null
}

/** Fires when a work has another status in the library, so that lists of works can show it. */
export const workStatusChanged = createEventHook<WorkStatusChange>()

export interface BookStatusChange {
  book: UserBook
  /** Null for a new book or reread. */
  from: Status | null
}

/** Fires when the status of a book has changed, or a change has been rolled back. */
export const bookStatusChanged = createEventHook<BookStatusChange>()

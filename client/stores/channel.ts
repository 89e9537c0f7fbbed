import { createEventHook } from '@vueuse/core'

// Stores don't know each other. What concerns several is said here, and each store adds its own answer.

/** Somebody signed out, signed in or was erased: whatever belongs to the former reader goes. */
export const readerChanged = createEventHook<void>()

export interface RemovedBook {
  userBookId: string
  workId: string
}

/** A book has left the library. */
export const bookRemoved = createEventHook<RemovedBook>()

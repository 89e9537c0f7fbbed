import type { CaseOrder, Relation, ShelfDisplay, ShelfSort, Skin, Tab, Visibility } from '../keys'
import type { Person } from './account'
import type { Book, UserBook } from './books'
import type { Colour, Id, Month } from './values'

export interface ShelfSettings {
  sort: ShelfSort
  caseOrder: CaseOrder
  display: ShelfDisplay
  showStats: boolean
  showDecor: boolean
  skin: Skin
}

export interface CustomShelf {
  id: Id
  name: string
  count: number
}

export interface ShelfTabBooks {
  items: UserBook[]
  /** Number of books by built-in tab or id of a custom shelf. */
  counts: Record<string, number>
}

/** One entry for each slot, null if it is empty. */
export type ShelfLayout = (Id | null)[]

export interface ShelfLevel {
  key: Tab | 'custom'
  id: Id | null
  name: string | null
  count: number
  /** Null uses the level of the whole bookcase. */
  level: Visibility | null
  effective: Visibility
}

export interface ShelfPrivacy {
  default: Visibility
  builtin: ShelfLevel[]
  custom: ShelfLevel[]
  privateBooks: { count: number, books: Book[] }
}

/** A shelf of a shared bookcase. Guests get a `ref`, and signed-in readers an `id`. */
export interface ShelfEntry {
  key: Tab | 'custom'
  id?: Id | null
  ref?: string | null
  name: string | null
  count: number
}

export interface ShelfShareLink {
  active: boolean
  token: string | null
  canEnable: boolean
  firstName: string
  totals: { books: number, shelves: number }
  shown: ShelfEntry[]
  hidden: ShelfEntry[]
  privateBooks: number
}

interface SharedItemBase {
  tab: Tab
  finishedMonth: Month | null
  addedMonth: Month
  coverColor: Colour | null
  rating: number | null
  /** Custom shelves with this book: refs for guests, ids for signed-in readers. */
  shelves: string[]
}

export interface PublicItem extends SharedItemBase {
  /** Lets guests add the book once they have signed in. */
  bookId: Id
  title: string
  author: string | null
  hasCover: boolean
  coverVersion: string | null
  coverTint: Colour | null
}

export interface MemberItem extends SharedItemBase {
  book: Book
}

/** A shared bookcase as guests see it. */
export interface PublicCase {
  skin: Skin
  shelves: ShelfEntry[]
  books: PublicItem[]
  totals: { books: number, shelves: number }
  /** Indexes into `books`. */
  highlights: number[]
  initial: string
  firstName: string
}

/** A shared bookcase as signed-in readers see it. */
export interface MemberCase {
  skin: Skin
  shelves: ShelfEntry[]
  books: MemberItem[]
  totals: { books: number, pages: number, shelves: number }
  owner: Person
  relation: Relation
}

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
  /** Every built-in tab and every own shelf's id. */
  counts: Record<string, number>
}

/** Place by place; null is an empty place. */
export type ShelfLayout = (Id | null)[]

export interface ShelfLevel {
  key: Tab | 'custom'
  id: Id | null
  name: string | null
  count: number
  /** Null follows the bookcase. */
  level: Visibility | null
  effective: Visibility
}

export interface ShelfPrivacy {
  default: Visibility
  builtin: ShelfLevel[]
  custom: ShelfLevel[]
  privateBooks: { count: number, books: Book[] }
}

/** A shelf of a shared bookcase: `ref` in the public form, `id` for signed-in viewers. */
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
  /** Refs or ids of own shelves. */
  shelves: string[]
}

export interface PublicItem extends SharedItemBase {
  /** With it, a guest who signs up finds the book again. */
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

/** What a guest gets behind a public link. */
export interface PublicCase {
  skin: Skin
  shelves: ShelfEntry[]
  books: PublicItem[]
  totals: { books: number, shelves: number }
  /** Places in `books`. */
  highlights: number[]
  initial: string
  firstName: string
}

/** The same bookcase for a signed-in reader. */
export interface MemberCase {
  skin: Skin
  shelves: ShelfEntry[]
  books: MemberItem[]
  totals: { books: number, pages: number, shelves: number }
  owner: Person
  relation: Relation
}

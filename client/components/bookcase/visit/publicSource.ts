import type { PublicCase } from '@contract/records'
import { publicItemUserBook } from '@/utils/bookcase/sharedBookcase'
import type { SharedCaseSource } from './useSharedCase'

/** Converts a shared bookcase for guests. Covers need the token of the share link. */
export function publicSource({ skin, shelves, books }: PublicCase, token?: string | null): SharedCaseSource {
  return {
    skin,
    shelves,
    books: books.map((item, index) => publicItemUserBook(item, index, token)),
    bookShelves: books.map(item => item.shelves),
  }
}

import type { PublicCase } from '@contract/records'
import { publicItemUserBook } from '@/utils/bookcase/sharedBookcase'
import type { SharedCaseSource } from './useSharedCase'

/** What a guest sees, as a bookcase that can be drawn. Its covers are to be had while there is a token. */
export function publicSource({ skin, shelves, books }: PublicCase, token?: string | null): SharedCaseSource {
  return {
    skin,
    shelves,
    books: books.map((item, index) => publicItemUserBook(item, index, token)),
    bookShelves: books.map(item => item.shelves),
  }
}

import type { Book } from '@contract/records'

/** Everybody who wrote a book, on one line. */
export const authorNames = ({ authors }: Pick<Book, 'authors'>): string => authors.map(({ name }) => name).join(', ')

/** What a `BookCover` takes of a book: one that is drawn has room for the first author. */
export const coverOf = ({ title, authors, coverUrl, coverTint }: Book) =>
  ({ title, author: authors[0]?.name, src: coverUrl, tint: coverTint })

import type { Book } from '@contract/records'
import { isolateBidi } from '../texts/isolateBidi'
import type { TranslateText } from '../texts/textLabels'

/** Everybody who wrote a book, on one line. */
export const authorNames = ({ authors }: Pick<Book, 'authors'>): string =>
  authors.map(({ name }) => isolateBidi(name)).join(', ')

/** What a picture of a book says to whoever doesn't see it. */
export const bookAltText = (t: TranslateText, { title, authors: [first] }: Book): string =>
  first ? t('kast.bookAlt', { title, author: first.name }) : title

/** What a `BookCover` takes of a book: one that is drawn has room for the first author. */
export const bookCoverProps = ({ title, authors, coverUrl, coverTint }: Book) =>
  ({ title, author: authors[0]?.name, src: coverUrl, tint: coverTint })

/** Whether a book may stand on a picture that others get to see. */
export const isShareable = ({ shareable }: { shareable?: boolean }) => shareable !== false

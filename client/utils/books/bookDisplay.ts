import type { Book } from '@contract/records'
import { isolateBidi } from '../texts/isolateBidi'
import type { TranslateText } from '../texts/textLabels'

/** Returns the names of all authors, separated by commas. */
export const authorNames = ({ authors }: Pick<Book, 'authors'>): string =>
  authors.map(({ name }) => isolateBidi(name)).join(', ')

/** Alternative text of a cover. */
export const bookAltText = (t: TranslateText, { title, authors: [first] }: Book): string =>
  first ? t('kast.bookAlt', { title, author: first.name }) : title

/** Props of `BookCover` for a book. A generated cover shows only the first author. */
export const bookCoverProps = ({ title, authors, coverUrl, coverTint }: Book) =>
  ({ title, author: authors[0]?.name, src: coverUrl, tint: coverTint })

/** Whether share images may show a book. */
export const isShareable = ({ shareable }: { shareable?: boolean }) => shareable !== false

import type { UserBook } from '@contract/records'

/** First letter of a title without accents, or null if it isn't from A to Z. */
export function titleInitial({ book }: UserBook): string | null {
  const initial = book.title.trim().normalize('NFD').replace(/[\u0300-\u036f]/g, '').charAt(0).toUpperCase()
  return /^[A-Z]$/.test(initial) ? initial : null
}

export const titleWords = ({ book }: UserBook): string[] => book.title.split(/\s+/).filter(Boolean)

const romanNumeral = /^M{0,3}(CM|CD|D?C{0,3})(XC|XL|L?X{0,3})(IX|IV|V?I{0,3})$/

/** Whether a word is a Roman numeral. Single letters except V and X are usually words or initials. */
const isRomanNumeral = (word: string) => (word.length > 1 || word === 'V' || word === 'X') && romanNumeral.test(word)

export const hasNumberInTitle = (userBook: UserBook): boolean =>
  titleWords(userBook).some(word => /[0-9]/.test(word) || isRomanNumeral(word.replace(/[.,:;!?]+$/, '')))

export const bookPageCount = ({ pageCount, book }: UserBook): number | null => pageCount ?? book.pages ?? null

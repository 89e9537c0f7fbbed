import { isValidIsbn, normalizeIsbn } from '@contract/isbn'
import type { Format } from '@contract/keys'
import type { MessageKey } from '@/i18n'
import { dayKey } from '@/utils/dates/days'
import { parseTypedNumber } from '@/utils/texts/numbers'

export const manualStatuses = ['tbr', 'reading', 'read'] as const

/** Form for adding a book manually. */
export interface ManualBookForm {
  title: string
  author: string
  pages: string
  year: string
  isbn: string
  format: Format
  status: typeof manualStatuses[number]
  /** JPEG as base64. */
  cover: string | null
}

const numberOf = (text: string) => text.trim() ? parseTypedNumber(text) : null

const isWithin = (text: string, min: number, max: number) => {
  const number = numberOf(text)
  return number === null || (Number.isInteger(number) && number >= min && number <= max)
}

/** Returns the message keys of invalid fields. */
export function manualBookErrors(form: ManualBookForm): Partial<Record<keyof ManualBookForm, MessageKey>> {
  return {
    ...!form.title.trim() && { title: 'find.manual.errTitle' },
    ...!form.author.trim() && { author: 'find.manual.errAuthor' },
    ...!isValidIsbn(form.isbn) && { isbn: 'find.manual.errIsbn' },
    ...!isWithin(form.pages, 1, 100_000) && { pages: 'find.manual.errPages' },
    ...!isWithin(form.year, -Infinity, 2100) && { year: 'find.manual.errYear' },
  }
}

export const manualBookRequest = (form: ManualBookForm) => ({
  title: form.title.trim(),
  author: form.author.trim(),
  pages: numberOf(form.pages),
  year: numberOf(form.year),
  isbn: normalizeIsbn(form.isbn),
  format: form.format,
  status: form.status,
  cover: form.cover,
  localDate: dayKey(),
})

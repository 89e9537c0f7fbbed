/*
 * Checks a form whose numbers are still typed text and turns it into a request body, using one
 * parser for both, so that a blank number passes the check and is sent as null.
 */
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

/**
 * Blank text, spaces included, becomes null without reaching the parser, so that an empty field
 * isn't read as a number.
 */
const parseOptionalNumber = (text: string) => text.trim() ? parseTypedNumber(text) : null

/**
 * Both bounds are included and fractions fail: for pages, a parsed 1 or 100000 passes, while 0 or
 * 2.5 doesn't.
 */
const isEmptyOrWithin = (text: string, min: number, max: number) => {
  const number = parseOptionalNumber(text)
  return number === null || (Number.isInteger(number) && number >= min && number <= max)
}

/** Returns the message keys of invalid fields. */
export function manualBookErrors(form: ManualBookForm): Partial<Record<keyof ManualBookForm, MessageKey>> {
  const errors: Partial<Record<keyof ManualBookForm, MessageKey>> = {}
  if (!form.title.trim()) errors.title = 'find.manual.errTitle'
  if (!form.author.trim()) errors.author = 'find.manual.errAuthor'
  if (!isValidIsbn(form.isbn)) errors.isbn = 'find.manual.errIsbn'
  if (!isEmptyOrWithin(form.pages, 1, 100_000)) errors.pages = 'find.manual.errPages'
  // The year has no lower bound, so a parsed -500 passes, but it must still be an integer.
  if (!isEmptyOrWithin(form.year, -Infinity, 2100)) errors.year = 'find.manual.errYear'
  return errors
}

/**
 * Doesn't validate, so call it once manualBookErrors returns no keys. A number out of range would
 * be sent as parsed.
 */
export const manualBookRequest = (form: ManualBookForm) => ({
  title: form.title.trim(),
  author: form.author.trim(),
  pages: parseOptionalNumber(form.pages),
  year: parseOptionalNumber(form.year),
  isbn: normalizeIsbn(form.isbn),
  format: form.format,
  status: form.status,
  cover: form.cover,
  localDate: dayKey(),
})

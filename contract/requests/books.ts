/*
 * Checks requests that search for books, add one by hand, choose or report a cover, or follow an
 * author. Search values arrive as text in a query and are converted before their range is checked,
 * whereas the other requests expect real numbers and booleans.
 */
import { z } from 'zod'
import { isValidIsbn } from '../isbn'
import { coverReportReasons, formats, genres } from '../keys'
import { base64, code, day, id, line, ownId, wholeNumber, yesOrNo } from './shared'

/**
 * A `limit` of `"40"` gives 40, `"41"` fails, and a missing one gives 20. `lang` turns `en,de`
 * into a list of two codes.
 */
export const remoteSearch = z.object({
  q: z.string().trim().max(500),
  limit: wholeNumber.pipe(z.int().min(1).max(40)).default(20),
  genre: z.enum(genres).optional(),
  /** Language codes, separated by commas. */
  lang: z.string().regex(/^[a-z]{2,3}(,[a-z]{2,3})*$/).transform(codes => codes.split(',')).optional(),
})
export type SearchQuery = z.infer<typeof remoteSearch>

export const search = remoteSearch.extend({ defer: yesOrNo.default(false) })

/**
 * The ISBN is required and must be valid, while pages, year, format and cover may be null or
 * missing.
 */
export const manualBook = z.object({
  id: ownId,
  title: line(500),
  author: line(500),
  pages: z.int().min(1).max(100_000).nullish(),
  year: z.int().min(-10_000).max(2100).nullish(),
  isbn: z.string(code('invalid_isbn')).refine(isValidIsbn, code('invalid_isbn')),
  format: z.enum(formats).nullish(),
  status: z.enum(['tbr', 'reading', 'read']),
  cover: base64('invalid_cover').nullish(),
  localDate: day,
})
export type ManualBook = z.infer<typeof manualBook>

export const coverChoice = z.discriminatedUnion('choice', [
  z.object({ choice: z.enum(['plain', 'work', 'photo']) }),
  z.object({ choice: z.literal('edition'), editionId: id }),
])
export type CoverChoiceRequest = z.infer<typeof coverChoice>

export const coverPhoto = z.object({ image: base64() })

/**
 * A note that is null or blank after trimming becomes null, so that later code has a single case
 * for "no note".
 */
export const coverReport = z.object({
  reason: z.enum(coverReportReasons),
  note: z.string().trim().max(500).nullish().transform(note => note || null),
  plain: z.boolean(),
})
export type CoverReport = z.infer<typeof coverReport>

export const authorFollow = z.object({ following: z.boolean(), notify: z.boolean() })
export type AuthorFollow = z.infer<typeof authorFollow>

import { z } from 'zod'
import { drivers, formats, moods, paces, statuses, visibilities, warningStrengths, warningTopics } from '../keys'
import { code, colour, day, distinct, id, instant, line, ownId, rating } from './shared'

export const libraryQuery = z.object({ status: z.enum(statuses).optional() })

export const newBook = z.object({
  id: ownId,
  bookId: id,
  status: z.enum(statuses),
  localDate: day,
  scanned: z.boolean().nullish(),
  /** Title that the app showed when the reader added the work. It may be that of a translation. */
  title: line(500).nullish(),
  format: z.enum(formats).nullish(),
  startedOn: day.nullish(),
  finishedOn: day.nullish(),
})

export const bookChange = z.object({
  localDate: day,
  status: z.enum(statuses).optional(),
  startedOn: day.nullable().optional(),
  /** Null if the day is unknown. If it is omitted, a book that becomes `read` is finished on `localDate`. */
  finishedOn: day.nullable().optional(),
  format: z.enum(formats).optional(),
  pageCount: z.int().min(1).max(100_000).optional(),
  rating: rating.nullable().optional(),
  coverColor: colour.nullable().optional(),
})
export type BookChange = z.infer<typeof bookChange>

export const privateMark = z.object({ private: z.boolean() })

/** The upper limit keeps page numbers within the range of the database column. */
const page = z.int().min(0).max(1_000_000)
/** Progress in a book without a page count. */
const percent = z.number().min(0).max(100).nullish()
/** Time since the reading ended. It is right even if the device's clock is wrong. Older apps don't send it. */
const ageMs = z.int().min(0).optional()

export const progress = z.object({
  id: ownId,
  /** Omitted together with `percent` if only minutes are sent. The position then stays as it is. */
  page: page.optional(),
  minutes: z.int().min(0).max(1440),
  percent,
  localDate: day,
  /** Time at which the reader typed the progress, if it was sent later. */
  at: instant.optional(),
  ageMs,
})
export type Progress = z.infer<typeof progress>

const warning = z.object({ topic: z.enum(warningTopics), strength: z.enum(warningStrengths) })

export const review = z.object({
  rating: rating.nullable(),
  /** The maximum length depends on the posted text, so the server checks it when it saves the review. */
  text: z.string(),
  spoiler: z.boolean(),
  moods: distinct(z.enum(moods)).max(3, code('too_many_moods')),
  pace: z.enum(paces).nullable(),
  drivenBy: z.enum(drivers).nullable(),
  visibility: z.enum(visibilities),
  warnings: z.array(warning).refine(list => new Set(list.map(({ topic }) => topic)).size === list.length),
})

const earlierDay = z.object({ localDate: day, durationS: z.int().min(0) })

export const session = z.object({
  id,
  userBookId: id,
  startedAt: instant,
  durationS: z.int().min(1),
  startPage: page,
  endPage: page,
  percent,
  /** Day on which the session ended. */
  localDate: day,
  /** Parts of the session that were read on earlier days. */
  earlier: z.union([earlierDay, z.array(earlierDay).max(366)]).optional(),
  /** Increases with each save on the device, so that a delayed request can't undo a later one. */
  save: z.int().min(0).max(1e9).optional(),
  ageMs,
})
export type SessionInput = z.infer<typeof session>

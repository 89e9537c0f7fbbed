import { z } from 'zod'
import { isDay, isMonth } from '../days'
import type { ErrorCode } from '../errors'
import { oneLine } from '../oneLine'
import type { Colour, Day, Id, Instant, Month, TimeOfDay } from '../records/values'

/** Sets the error code of a check, which is otherwise `invalid_body`. */
export const code = (name: ErrorCode): ErrorCode => name

export const id = z.stringFormat('id', /^[0-9a-f]{8}(-[0-9a-f]{4}){3}-[0-9a-f]{12}$/) satisfies z.ZodType<Id>

/** Id from the client, so that a request that is sent twice creates only one record. */
export const ownId = id.optional()

/** Excludes the first and last years, in which a week or season could reach days without a four-digit year. */
const isInSupportedYear = (text: string) => text >= '0002' && text < '9999'

/** A day that exists in the calendar. */
export const day = z.string().refine(text => isDay(text) && isInSupportedYear(text)) satisfies z.ZodType<Day>

/** Query of calls whose response depends on the current day in the reader's time zone. */
export const withToday = z.object({ today: day })

export const month = z.string().refine(text => isMonth(text) && isInSupportedYear(text)) satisfies z.ZodType<Month>

/** A year of reading, in a path or a query. */
export const year = z.string().regex(/^\d{4}$/, code('invalid_year')).transform(Number)
  .refine(number => number >= 1900 && number <= 2200, code('invalid_year'))

/** 00:00 to 23:59 */
export const timeOfDay = z.string(code('invalid_time'))
  .regex(/^([01]\d|2[0-3]):[0-5]\d$/, code('invalid_time')) satisfies z.ZodType<TimeOfDay>

export const instant = z.iso.datetime()
  .refine(text => !Number.isNaN(Date.parse(text)))
  .transform(text => new Date(text).toISOString()) satisfies z.ZodType<Instant>

export const colour = z.string().regex(/^#[0-9a-f]{6}$/i)
  .transform(text => text.toUpperCase()) satisfies z.ZodType<Colour>

/** Matches a visible character. Unicode has invisible letters, which must not make up a whole name. */
const visibleCharacter = /[^\s\p{Default_Ignorable_Code_Point}\u2800]/u

/** A trimmed text whose length is limited in UTF-16 units. */
export function trimmed(min: number, max: number, error?: ErrorCode) {
  return z.string(error).trim().min(min, error).max(max, error)
    .refine(text => min === 0 || visibleCharacter.test(text), error)
}

/** A single line, such as a name or title. */
export function line(max: number, error?: ErrorCode) {
  return z.string(error).overwrite(oneLine).pipe(trimmed(1, max, error))
}

/** Half a star to five stars. */
export const rating = z.number().min(0.5).max(5).multipleOf(0.5)

/** A list without duplicates. */
export function distinct<T extends z.ZodType>(item: T, max = 10_000) {
  return z.array(item).max(max).refine(items => new Set(items).size === items.length)
}

/** Values of one query field, separated by commas. */
export function commaList<T extends string>(keys: readonly T[]) {
  return z.string().transform(text => text.split(',')).pipe(z.array(z.enum(keys)))
}

/** A whole number in a query. */
export const wholeNumber = z.string().regex(/^-?\d{1,9}$/).transform(Number)

export const yesOrNo = z.enum(['true', 'false']).transform(text => text === 'true')

/** A picture as base64 without a prefix. Its content is checked when it is decoded. */
export const base64 = (error: ErrorCode = 'invalid_image') => z.string(error).regex(/^[A-Za-z0-9+/]+={0,2}$/, error)

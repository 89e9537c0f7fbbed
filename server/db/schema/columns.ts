import { customType, date, timestamp, uuid } from 'drizzle-orm/pg-core'

/** An instant with milliseconds, the precision that answers carry. */
export const instant = (name: string) => timestamp(name, { withTimezone: true, precision: 3 })
export const now = (name: string) => instant(name).notNull().defaultNow()

/** A calendar day of the reader, never a moment. */
export const day = (name: string) => date(name, { mode: 'string' })

export const id = () => uuid('id').primaryKey().defaultRandom()

export const bytes = customType<{ data: Buffer, driverData: Uint8Array }>({
  dataType: () => 'bytea',
  fromDriver: value => Buffer.from(value),
})

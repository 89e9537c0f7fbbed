import { customType, date, timestamp, uuid } from 'drizzle-orm/pg-core'
import * as clock from '../../clock'

/** An instant with milliseconds, the precision that answers carry. */
export const instant = (name: string) => timestamp(name, { withTimezone: true, precision: 3 })

/** The moment of the insert by the server's clock. The database's own would pass by the one that tests set. */
export const defaultNow = (name: string) => instant(name).notNull().$defaultFn(() => clock.now())

/** A calendar day of the reader, never a moment. */
export const day = (name: string) => date(name, { mode: 'string' })

export const id = () => uuid('id').primaryKey().defaultRandom()

export const bytes = customType<{ data: Buffer, driverData: Uint8Array }>({
  dataType: () => 'bytea',
  fromDriver: value => Buffer.from(value),
})

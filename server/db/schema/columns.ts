import { customType, date, timestamp, uuid } from 'drizzle-orm/pg-core'
import * as clock from '../../clock'

/** A timestamp with milliseconds, the precision of responses. */
export const instant = (name: string) => timestamp(name, { withTimezone: true, precision: 3 })

/** The time of the insert by `clock.ts`. The database's own clock would ignore the time that tests set. */
export const defaultNow = (name: string) => instant(name).notNull().$defaultFn(() => clock.now())

/** A date in the reader's time zone, without a time. */
export const day = (name: string) => date(name, { mode: 'string' })

export const id = () => uuid('id').primaryKey().defaultRandom()

export const bytes = customType<{ data: Buffer, driverData: Uint8Array }>({
  dataType: () => 'bytea',
  fromDriver: value => Buffer.from(value),
})

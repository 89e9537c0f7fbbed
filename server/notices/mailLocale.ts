import { sql } from 'drizzle-orm'
import type { Locale } from '@contract/keys'
import { readerSettings, users } from '../db/schema'

/** The language of mails to a reader: the chosen one, else that of their device. */
export const mailLocale = sql<Locale | null>`coalesce(${readerSettings.locale}, ${users.deviceLocale})`

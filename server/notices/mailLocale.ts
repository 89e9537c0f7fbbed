import { sql } from 'drizzle-orm'
import type { Locale } from '@contract/keys'

/** The language of mails to a reader: the chosen one, else that of their device. */
export const mailLocale = sql<Locale | null>`coalesce(reader_settings.locale, users.device_locale)`

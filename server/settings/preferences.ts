/*
 * Loads the settings pages as JSON that the database builds. `pageRecords` holds one expression
 * for each page, and `loadSettingsPage` puts the requested one into a query for the reader's row.
 * The expressions refer to columns of `reader_settings`, so they work only in a query that has
 * this table.
 */
import { sql } from 'drizzle-orm'
import type { Id, NotificationPrefs, PrivacySettings, WarningPrefs } from '@contract/records'
import { queryJson, type Db, type JsonText } from '../db'
import { readerSettings } from '../db/schema'
import { requireFound } from '../http/errors'
import { streakWarningTime } from '../notices/hours'
import { jsonObject } from '../records/jsonObject'

/** The columns of `reader_settings` that each settings page shows. */
const pageRecords = {
  notifications: jsonObject<NotificationPrefs>({
    reminderEnabled: readerSettings.reminderEnabled,
    reminderTime: readerSettings.reminderTime,
    streakRisk: readerSettings.streakRisk,
    buddyClub: readerSettings.buddyClub,
    friendRequests: readerSettings.friendRequests,
    achievements: readerSettings.achievements,
    authorReleases: readerSettings.authorReleases,
    quietFrom: readerSettings.quietFrom,
    quietTo: readerSettings.quietTo,
    streakRiskTime: streakWarningTime,
  }),
  privacy: jsonObject<PrivacySettings>({
    shelvesVisibility: readerSettings.shelvesVisibility,
    reviewsVisibility: readerSettings.reviewsVisibility,
    progressVisibility: readerSettings.progressVisibility,
    discoverableByContacts: readerSettings.discoverableByContacts,
  }),
  warnings: jsonObject<WarningPrefs>({
    display: readerSettings.warningDisplay,
    avoidTopics: readerSettings.avoidTopics,
    warnOnAdd: readerSettings.warnOnAdd,
    markInSearch: readerSettings.markInSearch,
  }),
}

/**
 * Gives each page name the type of its record. Its keys must match those of `pageRecords`, since
 * the loader uses the same name to look up both.
 */
interface SettingsPages {
  notifications: NotificationPrefs
  privacy: PrivacySettings
  warnings: WarningPrefs
}

/**
 * The page name also fixes the result type, so 'privacy' gives `PrivacySettings`. A user without a
 * settings row goes to `requireFound`.
 */
export async function loadSettingsPage<Page extends keyof SettingsPages>(
  db: Db, userId: Id, page: Page,
): Promise<JsonText<SettingsPages[Page]>> {
  return requireFound(await queryJson<SettingsPages[Page]>(db, sql`select ${pageRecords[page]} from reader_settings where user_id = ${userId}`))
}

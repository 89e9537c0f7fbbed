/*
 * Types the calls for notification, privacy and content warning preferences, and for feedback.
 * Each `PATCH` answers the same record type as its `GET`, so a client can replace what it holds
 * with the answer.
 */
import type * as records from '../records'
import type * as schemas from '../requests/settings'
import type { In } from './types'

export interface SettingsCalls {
  'GET /me/notifications': { answer: records.NotificationPrefs }
  'PATCH /me/notifications': { body: In<typeof schemas.notificationsChange>, answer: records.NotificationPrefs }
  'GET /me/privacy': { answer: records.PrivacySettings }
  'PATCH /me/privacy': { body: In<typeof schemas.privacyChange>, answer: records.PrivacySettings }
  'GET /me/warning-prefs': { answer: records.WarningPrefs }
  'PATCH /me/warning-prefs': { body: In<typeof schemas.warningsChange>, answer: records.WarningPrefs }
  'POST /feedback': { body: In<typeof schemas.feedbackInput>, answer: void }
}

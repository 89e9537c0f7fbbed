import type * as told from '../records'
import type * as input from '../requests/settings'
import type { In } from './types'

export interface SettingsCalls {
  'GET /me/notifications': { answer: told.NotificationPrefs }
  'PATCH /me/notifications': { body: In<typeof input.notificationsChange>, answer: told.NotificationPrefs }
  'GET /me/privacy': { answer: told.PrivacySettings }
  'PATCH /me/privacy': { body: In<typeof input.privacyChange>, answer: told.PrivacySettings }
  'GET /me/warning-prefs': { answer: told.WarningPrefs }
  'PATCH /me/warning-prefs': { body: In<typeof input.warningsChange>, answer: told.WarningPrefs }
  'POST /feedback': { body: In<typeof input.feedbackInput>, answer: void }
}

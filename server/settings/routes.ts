/*
 * Serves the pages for notifications, privacy and content warnings, and takes in feedback. Each
 * change is written first and the page is then loaded again, so the response has all its fields,
 * not just the changed ones.
 */
import * as input from '@contract/requests/settings'
import { writeSettings } from '../db/write'
import { megabyte, Routes } from '../http/routes'
import { notifyFriends } from '../social/updates'
import { storeFeedback } from './feedback'
import { loadSettingsPage } from './preferences'

export const settings = new Routes()

settings.reader('GET /me/notifications', {}, ({ db, reader }) => loadSettingsPage(db, reader.id, 'notifications'))

settings.reader('PATCH /me/notifications', { body: input.notificationsChange }, async ({ db, reader, body }) => {
  await writeSettings(db, reader.id, body)
  return loadSettingsPage(db, reader.id, 'notifications')
})

settings.reader('GET /me/privacy', {}, ({ db, reader }) => loadSettingsPage(db, reader.id, 'privacy'))

// The transaction keeps the change and the notice to friends together: if either fails, neither is
// stored.
settings.reader('PATCH /me/privacy', { body: input.privacyChange }, ({ db, reader, body }) =>
  db.transaction(async tx => {
    await writeSettings(tx, reader.id, body)
    await notifyFriends(tx, reader.id)
    return loadSettingsPage(tx, reader.id, 'privacy')
  }))

settings.reader('GET /me/warning-prefs', {}, ({ db, reader }) => loadSettingsPage(db, reader.id, 'warnings'))

settings.reader('PATCH /me/warning-prefs', { body: input.warningsChange }, async ({ db, reader, body }) => {
  // The page calls this field `display`, but its column is `warningDisplay`, so it is renamed
  // before writing.
  const { display: warningDisplay, ...otherSettings } = body
  await writeSettings(db, reader.id, { warningDisplay, ...otherSettings })
  return loadSettingsPage(db, reader.id, 'warnings')
})

// Screenshots travel inside the body, hence the limit of 6 MB.
settings.reader('POST /feedback', { body: input.feedbackInput, bodyLimit: 6 * megabyte, limit: 'feedback' },
  ({ db, reader, body }) => storeFeedback(db, reader.id, body))

/*
 * Declares the HTTP endpoints for signing up and in, resetting passwords, and managing one's own
 * profile, sessions and deletion. Each entry gives method, path and input schema, and its handler
 * passes the parsed call on to a function of another module. Handlers of `open` routes may get
 * null as the reader, while `reader` routes run only with a session. Sensitive changes confirm the
 * password first and go on only if that doesn't throw.
 */
import { eq, sql } from 'drizzle-orm'
import { contractNumber } from '@contract/records'
import * as input from '@contract/requests/account'
import { runInBackground } from '../background'
import { users } from '../db/schema'
import { clearCookie, renewCookie, requestLocale } from '../http/access'
import { ApiError } from '../http/errors'
import { enforceRateLimit } from '../http/limits'
import { megabyte, Routes } from '../http/routes'
import { removeAvatar, setAvatar } from './avatar'
import { changeProfile, changeSettings, loadCurrentUser, checkUsername } from './currentUser'
import { markForErasure } from './erasure'
import { endLoginSession, endLoginSessions, loadLoginSessions } from './loginSessions'
import { confirmPasswordReset, sendPasswordReset } from './passwordReset'
import { confirmPassword } from './passwords'
import { loadAccountSecurity, changeEmail, changePassword } from './security'
import { signIn, signUp } from './signIn'

export const account = new Routes()

account.open('GET /version', {}, () => ({ contract: contractNumber }))

account.open('POST /auth/register', { body: input.signUp }, async call => {
  // Counts per address, on top of the general limit that applies before the handler. It is awaited
  // first, so a refused call never gets as far as hashing a password.
  await enforceRateLimit(call, 'signUp', call.address)
  // The call is passed twice because it carries both the services and the requester's `http` and
  // `address`.
  return signUp(call, call, call.body)
})

account.open('POST /auth/login', { body: input.signIn }, call => signIn(call, call, call.body))

account.open('POST /auth/logout', {}, async ({ db, config, reader, http }) => {
  // Logging out as a guest is no error: there is no session to end, but a stale cookie is still
  // cleared.
  if (reader) await endLoginSession(db, reader.id, reader.sessionId)
  clearCookie(config, http)
})

// Naming a limit here replaces the general one per session. It counts by reader ID, or by address
// for guests.
account.open('GET /auth/username-available', { query: input.usernameQuery, limit: 'usernameCheck' },
  ({ db, reader, query }) => checkUsername(db, reader, query.username))

account.open('POST /auth/password-reset', { body: input.resetRequest }, async call => {
  // Awaited, so the caller gets an error for too many requests. Whatever happens in the background
  // below doesn't show in the response.
  await enforceRateLimit(call, 'resetByAddress', call.address)
  runInBackground(() => sendPasswordReset(call, call.body.email))
})

account.open('POST /auth/password-reset/confirm', { body: input.resetConfirmation }, call =>
  confirmPasswordReset(call, call, call.body.token, call.body.password))

// The app sends this request at each start, so it also renews the cookie.
account.reader('GET /me', {}, ({ db, config, reader, http }) => {
  renewCookie(config, http)
  return loadCurrentUser(db, reader.id)
})

account.reader('PATCH /me', { body: input.profileChange }, ({ db, reader, body }) => changeProfile(db, reader, body))

account.reader('PATCH /me/settings', { body: input.settingsChange }, ({ db, reader, body }) =>
  changeSettings(db, reader, body))

account.reader('PUT /me/time-zone', { body: input.timeZoneChange }, async ({ db, reader, body, http }) => {
  // The database may not know the time zone. Fail now, or later queries would fail for the reader and their friends.
  await db.execute(sql`select 'epoch'::timestamptz at time zone ${body.timeZone}`)
  // The parsed body is spread into the update, so a field added to the schema is written too if it
  // matches a column. The locale comes from the request, not the body.
  await db.update(users).set({ ...body, deviceLocale: requestLocale(http) }).where(eq(users.id, reader.id))
})

// The larger limit replaces the default of one megabyte for request bodies.
account.reader('PUT /me/avatar', { body: input.avatar, bodyLimit: 2 * megabyte }, ({ db, reader, body }) =>
  setAvatar(db, reader.id, body.image))

account.reader('DELETE /me/avatar', {}, ({ db, reader }) => removeAvatar(db, reader.id))

account.reader('GET /me/security', {}, ({ db, reader }) => loadAccountSecurity(db, reader.id))

account.reader('POST /me/email', { body: input.emailChange }, async call => {
  // A session alone isn't enough to change the address that reset links go to.
  await confirmPassword(call, call.reader.id, call.address, call.body.password)
  return changeEmail(call.db, call.reader.id, call.body.email)
})

account.reader('POST /me/password', { body: input.passwordChange }, async call => {
  await confirmPassword(call, call.reader.id, call.address, call.body.currentPassword)
  // Passing the current session keeps this device signed in while the others are signed out.
  await changePassword(call.db, call.reader.id, call.body.newPassword, call.reader.sessionId)
})

account.reader('GET /me/sessions', {}, ({ db, reader }) => loadLoginSessions(db, reader))

account.reader('DELETE /me/sessions/:id', {}, async ({ db, reader, params }) => {
  // The current session ends through logout instead, which also clears the cookie.
  if (params.id === reader.sessionId) throw new ApiError('current_session')
  await endLoginSession(db, reader.id, params.id)
})

account.reader('DELETE /me/sessions', {}, ({ db, reader }) =>
  db.transaction(tx => endLoginSessions(tx, reader.id, reader.sessionId)))

account.reader('POST /me/delete', { body: input.deletion }, async call => {
  await confirmPassword(call, call.reader.id, call.address, call.body.password)
  // Only marks the account, and signing in while the mark is set restores it. The cookie goes
  // last, so the reader stays signed in if marking fails.
  await markForErasure(call.db, call.reader.id)
  clearCookie(call.config, call.http)
})

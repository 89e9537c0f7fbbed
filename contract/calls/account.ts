/*
 * Types the calls for signing up, logging in and managing the account, from profile and avatar to
 * email, password, sessions and deletion. A key joins the HTTP method and path; its value names
 * what goes in and what comes back. Bodies and queries are derived with `In` from the request
 * schemas, so a changed schema changes the call's type too. With `import type`, nothing here loads
 * those schemas at run time.
 */
import type * as records from '../records'
import type * as schemas from '../requests/account'
import type { In } from './types'

/**
 * `DELETE /me/sessions/:id` and `DELETE /me/sessions` are separate calls, and only the first has a
 * path parameter. `PATCH /me` answers the user, but `PATCH /me/settings` only the settings.
 */
export interface AccountCalls {
  'GET /version': { answer: { contract: number } }

  'POST /auth/register': { body: In<typeof schemas.signUp>, answer: records.SignedIn }
  'POST /auth/login': { body: In<typeof schemas.signIn>, answer: records.SignedIn }
  'POST /auth/logout': { answer: void }
  'GET /auth/username-available': { query: In<typeof schemas.usernameQuery>, answer: records.UsernameAvailability }
  'POST /auth/password-reset': { body: In<typeof schemas.resetRequest>, answer: void }
  'POST /auth/password-reset/confirm': { body: In<typeof schemas.resetConfirmation>, answer: void }

  'GET /me': { answer: records.CurrentUser }
  'PATCH /me': { body: In<typeof schemas.profileChange>, answer: records.CurrentUser }
  'PATCH /me/settings': { body: In<typeof schemas.settingsChange>, answer: records.UserSettings }
  'PUT /me/time-zone': { body: In<typeof schemas.timeZoneChange>, answer: void }
  'PUT /me/avatar': { body: In<typeof schemas.avatar>, answer: records.CurrentUser }
  'DELETE /me/avatar': { answer: records.CurrentUser }

  'GET /me/security': { answer: records.AccountSecurity }
  'POST /me/email': { body: In<typeof schemas.emailChange>, answer: records.CurrentUser }
  'POST /me/password': { body: In<typeof schemas.passwordChange>, answer: void }
  'GET /me/sessions': { answer: records.LoginSession[] }
  'DELETE /me/sessions/:id': { answer: void }
  'DELETE /me/sessions': { answer: void }
  'POST /me/delete': { body: In<typeof schemas.deletion>, answer: void }
}

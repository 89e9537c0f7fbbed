import type * as told from '../records'
import type * as input from '../requests/account'
import type { In } from './types'

export interface AccountCalls {
  'GET /version': { answer: { contract: number } }

  'POST /auth/register': { body: In<typeof input.signUp>, answer: told.SignedIn }
  'POST /auth/login': { body: In<typeof input.signIn>, answer: told.SignedIn }
  'POST /auth/logout': { answer: void }
  'GET /auth/username-available': { query: In<typeof input.usernameQuery>, answer: told.UsernameAvailability }
  'POST /auth/password-reset': { body: In<typeof input.resetRequest>, answer: void }
  'POST /auth/password-reset/confirm': { body: In<typeof input.resetConfirmation>, answer: void }

  'GET /me': { answer: told.CurrentUser }
  'PATCH /me': { body: In<typeof input.profileChange>, answer: told.CurrentUser }
  'PATCH /me/settings': { body: In<typeof input.settingsChange>, answer: told.UserSettings }
  'PUT /me/time-zone': { body: In<typeof input.timeZoneChange>, answer: void }
  'PUT /me/avatar': { body: In<typeof input.avatar>, answer: told.CurrentUser }
  'DELETE /me/avatar': { answer: told.CurrentUser }

  'GET /me/security': { answer: told.AccountSecurity }
  'POST /me/email': { body: In<typeof input.emailChange>, answer: told.CurrentUser }
  'POST /me/password': { body: In<typeof input.passwordChange>, answer: void }
  'GET /me/sessions': { answer: told.LoginSession[] }
  'DELETE /me/sessions/:id': { answer: void }
  'DELETE /me/sessions': { answer: void }
  'POST /me/delete': { body: In<typeof input.deletion>, answer: void }
}

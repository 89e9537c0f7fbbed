/*
 * Answers the link in mails on one path: GET checks the token and shows a page in the reader's
 * language, and POST switches the mails off.
 */
import { z } from 'zod'
import { code } from '@contract/requests/shared'
import { Routes } from '../http/routes'
import { loadTokenLocale, unsubscribe } from './unsubscribeLink'
import { buildUnsubscribePage } from './unsubscribePage'

export const notices = new Routes()

const query = z.object({ token: z.string(code('invalid_token')).max(200, code('invalid_token')) })

notices.open('GET /notifications/off', { query }, async ({ db, query }) => buildUnsubscribePage(await loadTokenLocale(db, query.token)))

// Mail programs also post here by themselves for one-click unsubscribing. They have no page of the
// app to get a CSRF token from, so the request rests on the signed token alone.
notices.open('POST /notifications/off', { query, csrfExempt: true }, ({ db, query }) => unsubscribe(db, query.token))

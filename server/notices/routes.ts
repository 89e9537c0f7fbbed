import { z } from 'zod'
import { code } from '@contract/requests/shared'
import { Routes } from '../http/routes'
import { localeOfToken, switchOff } from './offLink'
import { offPage } from './offPage'

export const notices = new Routes()

const query = z.object({ token: z.string(code('invalid_token')).max(200, code('invalid_token')) })

notices.open('GET /notifications/off', { query }, async ({ db, query }) => offPage(await localeOfToken(db, query.token)))

notices.open('POST /notifications/off', { query, signed: true }, ({ db, query }) => switchOff(db, query.token))

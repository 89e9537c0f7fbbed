/*
 * Tests the settings pages and the feedback form through HTTP requests to a test server. The
 * stored reports are read straight from the database, since the responses don't show them.
 */
import { expect, it } from 'vitest'
import type { NotificationPrefs, UserSettings } from '@contract/records'
import { feedback } from '../db/schema'
import { useServer } from '../testing'

/**
 * Allows three reports, so the fourth in the feedback test is refused.
 */
const server = useServer({ RATE_LIMITS: 'feedback:3' })

it('shows the same reminder on all settings pages, and changes only the given fields', async () => {
  const ada = await server.reader('ada')
  // The three changes run at the same time on the settings of one reader. If a request wrote back
  // fields that it wasn't given, it could undo another's change.
  await Promise.all([
    ada.patch('/me/notifications', { quietFrom: '23:00', quietTo: '23:00' }),
    ada.patch('/me/settings', { reminderTime: '07:15' }),
    ada.patch('/me/notifications', { reminderEnabled: true }),
  ])
  const { settings } = await ada.get<{ settings: UserSettings }>('/me')
  expect(settings).toMatchObject({ reminderEnabled: true, reminderTime: '07:15' })
  // `toEqual` needs the full page, including untouched defaults. The streak warning follows the
  // reminder: 07:15 gives 08:15.
  expect(await ada.get<NotificationPrefs>('/me/notifications')).toEqual({
    reminderEnabled: true, reminderTime: '07:15', streakRisk: true, buddyClub: true, friendRequests: true,
    achievements: true, authorReleases: true, quietFrom: '23:00', quietTo: '23:00',
    streakRiskTime: '08:15',
  })
  expect(await ada.patch('/me/warning-prefs', { display: 'never', avoidTopics: ['war', 'abuse'] }))
    .toEqual({ display: 'never', avoidTopics: ['war', 'abuse'], warnOnAdd: true, markInSearch: true })
})

it('stores a repeated report once, leaves out the device on request, and limits reports per day', async () => {
  const ada = await server.reader('ada')
  const report = { kind: 'bug', text: ' It fell ', device: { appVersion: '1', os: '', device: '' }, screenshots: [] }
  await ada.post('/feedback', { ...report, includeDevice: true })
  // Without the device this differs from the first report, so it is stored. The next one is
  // identical and isn't stored, but still uses up the limit.
  await ada.post('/feedback', { ...report, includeDevice: false })
  await ada.post('/feedback', { ...report, includeDevice: false })
  expect(await ada.errorCode('POST', '/feedback', { ...report, includeDevice: false })).toBe('rate_limited')
  // Postgres sorts nulls last, so the report with a device comes first.
  const storedReports = await server.db.select().from(feedback).orderBy(feedback.device)
  expect(storedReports.map(({ text, email, device }) => [text, email, device])).toEqual([
    ['It fell', 'ada@example.org', report.device], ['It fell', 'ada@example.org', null],
  ])
})

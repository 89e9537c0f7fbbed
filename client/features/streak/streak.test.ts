/*
 * Checks that the streak shows changes at once and keeps them while earlier requests are still
 * being settled. Four overlapping changes are made, then answered, refused or dropped one by one,
 * with the visible status compared after most steps.
 */
import { flushPromises } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { expect, test } from 'vitest'
import type { StreakStatus } from '@contract/records'
import { fakeServer } from '@/testing/fakeServer'
import { dayKey } from '@/utils/dates/days'
import { useStreak } from './useStreak'

const today = dayKey()
const saved: StreakStatus = {
  current: 12, longest: 19, kind: 'daily', threshold: 'goal', freezes: true, freezesLeft: 1, stampsInMonth: 20, today,
  reminderEnabled: true, reminderTime: '20:30',
}

test('late responses and errors don\'t revert newer changes', async () => {
  setActivePinia(createPinia())
  const server = fakeServer({ [`GET /streak?today=${today}`]: saved })
  const { status, load, change, setReminder } = useStreak()
  await load()

  void change({ kind: 'weekly' })
  void change({ threshold: 'page' })
  void setReminder(false)
  void change({ kind: 'daily' })
  await flushPromises()
  // The answer says weekly, but the later change to daily is still pending and stays visible. Only
  // the new `current` shows through.
  server.call('PATCH /streak').answer({ ...saved, kind: 'weekly', current: 4 })
  await flushPromises()
  expect(status.value).toEqual({ ...saved, threshold: 'page', reminderEnabled: false, current: 4 })

  // A refusal takes back just its own change: the threshold returns to "goal".
  server.call('PATCH /streak').refuse('internal', 500)
  await flushPromises()
  expect(status.value).toEqual({ ...saved, reminderEnabled: false, current: 4 })

  server.call('PATCH /me/notifications').answer({ reminderEnabled: false, reminderTime: '21:00', achievements: true })
  await flushPromises()
  expect(server.call('PATCH /streak').body).toEqual({ kind: 'daily', today })
  // Without the last change, the kind becomes weekly, the value the server confirmed first, not
  // the daily it had at the start.
  server.call('PATCH /streak').dropConnection()
  await flushPromises()
  expect(status.value).toEqual({ ...saved, reminderEnabled: false, reminderTime: '21:00', kind: 'weekly', current: 4 })
})

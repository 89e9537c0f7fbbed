/*
 * Drives the stamps store against a fake server, covering how long a month stays cached and what
 * happens when saving a day's book fails at different stages. Paths with a rule are answered at
 * once. Without one, the request waits until the test settles it by hand, which makes each stage
 * of a save separately controllable.
 */
import { flushPromises } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, test } from 'vitest'
import { fakeServer } from '@/testing/fakeServer'
import { dayKey } from '@/utils/dates/days'
import { useStampsStore } from './stamps'

const path = `GET /stamps?month=2025-03&today=${dayKey()}`
const march = (stampsInMonth: number) =>
  ({ days: [], currentStreak: 1, longestStreak: 1, hoursInMonth: 1, stampsInMonth })

beforeEach(() => setActivePinia(createPinia()))

test('caches a month until a reload is forced', async () => {
  const server = fakeServer({ [path]: march(3) })
  const stamps = useStampsStore()
  await stamps.loadMonth('2025-03')
  await stamps.loadMonth('2025-03')
  expect(server.calls).toHaveLength(1)

  server.rules[path] = march(4)
  await stamps.loadMonth('2025-03', true)
  expect(stamps.months['2025-03']?.stampsInMonth).toBe(4)
})

test('saving a day\'s book succeeds even if reloading the card fails', async () => {
  const server = fakeServer({ [path]: march(3) })
  const stamps = useStampsStore()
  await stamps.loadMonth('2025-03')

  delete server.rules[path]
  const saving = stamps.setDayBook('2025-03-07', 'emma')
  server.call('PATCH /stamps/2025-03-07').answer()
  // Lets the store get from the answered PATCH to its follow-up GET, which must be pending before
  // its connection can be dropped.
  await flushPromises()
  server.call(path).dropConnection()
  await saving
  expect(stamps.months['2025-03'], 'the old card stays visible').toEqual(march(3))

  // No force is needed here, unlike in the first test, because saving has marked the month as
  // stale.
  server.rules[path] = march(4)
  await stamps.loadMonth('2025-03')
  expect(stamps.months['2025-03']).toEqual(march(4))

  // A failure of the PATCH itself does reach the caller, unlike a failed reload.
  const failing = stamps.setDayBook('2025-03-07', 'emma')
  server.call('PATCH /stamps/2025-03-07').refuse('not_found', 404)
  await expect(failing).rejects.toMatchObject({ code: 'not_found' })
})

// @vitest-environment happy-dom
import { enableAutoUnmount, mount, type VueWrapper } from '@vue/test-utils'
import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { loadFallbackTexts } from '@/i18n'
import DateSheet from './DateSheet.vue'
import TimeSheet from './TimeSheet.vue'

enableAutoUnmount(afterEach)

beforeAll(loadFallbackTexts)

beforeEach(() => {
  // The second test moves this clock on by a day, which works because Date is already faked.
  vi.useFakeTimers({ now: new Date(2025, 2, 14), toFake: ['Date'] })
  return () => vi.useRealTimers()
})

/** Returns and clears the events that a sheet has emitted, as texts such as "save 2025-03-08". */
function said(sheet: VueWrapper) {
  const events = sheet.emitted<unknown[]>()
  // The texts follow the order of these names, not the order in which the events were emitted. An
  // event without a value gives only its name, and a list of times is joined with commas.
  const texts = ['save', 'clear', 'close'].flatMap(name => (events[name] ?? []).map(([value]) => value ? `${name} ${value}` : name))
  // Deletes from the wrapper's own record, so that the next call returns only what was emitted
  // since this one.
  for (const name of Object.keys(events)) delete events[name]
  return texts
}

/**
 * Compares the whole trimmed text. The result is undefined if no button matches, which lets a test
 * check that a button is absent.
 */
const button = (sheet: VueWrapper, text: string) => sheet.findAll('button').find(({ element }) => element.textContent?.trim() === text)

test('in a popover, one tap on a day saves it and closes the calendar', async () => {
  // The anchor makes the difference between the popover and the sheet of the next test, which has
  // none.
  const anchor = document.createElement('button')
  const sheet = mount(DateSheet, { props: { open: true, title: 'Finished', value: '2025-03-07', clearable: true, anchor } })

  // This day is already the value, so the tap closes the calendar without saving. Nothing handles
  // the events here, so the open prop stays true and the same sheet takes the next taps too.
  await sheet.get('[data-date="2025-03-07"]').trigger('click')
  expect(said(sheet)).toEqual(['close'])
  await sheet.get('[data-date="2025-03-08"]').trigger('click')
  expect(said(sheet)).toEqual(['save 2025-03-08', 'close'])
  await sheet.get('[data-testid="date-clear"]').trigger('click')
  expect(said(sheet)).toEqual(['clear', 'close'])
})

test('in a sheet, a day is saved with "Done", and "Today" selects the current day', async () => {
  const sheet = mount(DateSheet, { props: { open: true, title: 'Finished' } })
  const done = () => sheet.get('[data-testid="date-done"]').trigger('click')
  // Without a value or a selected day, "Done" has nothing to save and only closes.
  await done()
  expect(said(sheet)).toEqual(['close'])

  await sheet.setProps({ open: false })
  // The day changes while the sheet is closed, so "Today" must use the date of the reopening, not
  // that of the mounting.
  vi.setSystemTime(new Date(2025, 2, 15))
  await sheet.setProps({ open: true })
  await button(sheet, 'Today')?.trigger('click')
  expect(sheet.text()).toContain('Saturday, 15 March 2025')
  await done()
  expect(said(sheet)).toEqual(['save 2025-03-15', 'close'])

  // Today is now 15 March, one day after max, so the button must disappear.
  await sheet.setProps({ max: '2025-03-14' })
  expect(button(sheet, 'Today')).toBeUndefined()
})

test('the time sheet saves all its times at once, and its hours continue at 0 after 23', async () => {
  const sheet = mount(TimeSheet, { props: { open: true, title: 'Quiet', values: ['22:00', '07:30'], labels: ['From', 'To'] } })
  const turn = (label: string) => sheet.get(`[aria-label="${label}"]`).trigger('keydown', { key: 'Enter' })
  // Two steps lead from 22:00 through 23:00 to 00:00.
  await turn('An hour later')
  await turn('An hour later')
  // Switches to the second time, so the next step turns 07:30 into 07:25 and leaves the first time
  // alone.
  await sheet.get('[data-testid="time-end-1"]').trigger('click')
  await turn('5 minutes earlier')
  await sheet.get('[data-testid="time-save"]').trigger('click')
  expect(said(sheet)).toEqual(['save 00:00,07:25'])

  // Without values, the sheet starts from 00:00, so a single step gives 01:00.
  await sheet.setProps({ open: false, values: [], labels: undefined })
  await sheet.setProps({ open: true })
  await turn('An hour later')
  await sheet.get('[data-testid="time-save"]').trigger('click')
  expect(said(sheet)).toEqual(['save 01:00'])
})

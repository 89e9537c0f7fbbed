// @vitest-environment happy-dom
import { enableAutoUnmount, mount } from '@vue/test-utils'
import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { nextTick } from 'vue'
import { loadFallbackTexts } from '@/i18n'
import CalendarMonth from './CalendarMonth.vue'

enableAutoUnmount(afterEach)

beforeAll(loadFallbackTexts)

beforeEach(() => {
  // Only Date is faked, so real timers and Vue's nextTick keep working. Month 2 is March, which
  // makes today 14 March 2025 in the tests below. Vitest runs the returned function after each
  // test.
  vi.useFakeTimers({ now: new Date(2025, 2, 14), toFake: ['Date'] })
  return () => vi.useRealTimers()
})

/**
 * The calendar is attached to the document because document.activeElement can't point to a
 * detached element. A key press goes to the day that has the focus, so the calendar must have
 * focused one when it opened; otherwise the selector finds nothing and get throws.
 */
async function open(props: InstanceType<typeof CalendarMonth>['$props'] = {}) {
  const calendar = mount(CalendarMonth, { props, attachTo: document.body })
  await nextTick()
  const focused = () => (document.activeElement as HTMLElement).dataset.date
  return {
    calendar,
    focused,
    title: () => calendar.get('[data-testid="cal-label"]').text(),
    stops: () => calendar.findAll('.day[tabindex="0"]').map(day => day.attributes('data-date')),
    async press(key: string) {
      await calendar.get(`[data-date="${focused()}"]`).trigger('keydown', { key })
      await nextTick()
    },
    // A positive distance is a swipe to the right, towards earlier months, and a negative one
    // leads to later months.
    async swipe(distance: number) {
      await calendar.get('.days').trigger('pointerdown', { clientX: 100 })
      await calendar.get('.days').trigger('pointerup', { clientX: 100 + distance })
    },
    // The mere presence of the attribute counts, whatever its value. An unknown label makes get
    // throw.
    isDisabled: (label: string) => calendar.get(`[aria-label="${label}"]`).attributes('aria-disabled') !== undefined,
  }
}

// Page keys keep the day of the month if they can: 31 January becomes 28 February, and 29 February
// in the leap year 2024. In the last case, a week later would be 5 July, after max, so the focus
// stays.
test.each([
  ['2025-03-31', 'ArrowRight', '2025-04-01'],
  ['2025-03-03', 'ArrowUp', '2025-02-24'],
  ['2025-01-31', 'PageDown', '2025-02-28'],
  ['2024-03-31', 'PageUp', '2024-02-29'],
  ['2025-06-28', 'ArrowDown', '2025-06-28'],
])('in the calendar, from %s the key %s moves the focus to %s', async (from, key, target) => {
  const { press, focused, stops } = await open({ from, max: '2025-06-30' })
  await press(key)
  expect([focused(), stops()]).toEqual([target, [target]])
})

test('the tab key focuses only one day of the calendar: the chosen one, today or the first enabled one', async () => {
  expect((await open({ from: '2025-03-07' })).stops()).toEqual(['2025-03-07'])
  expect((await open()).stops()).toEqual(['2025-03-14'])
  // Today, 14 March, lies before min here, so the first enabled day takes its place.
  expect((await open({ min: '2025-03-20' })).stops()).toEqual(['2025-03-20'])
  // No day of March is enabled, so no day can be reached with the tab key.
  expect((await open({ min: '2025-04-02' })).stops()).toEqual([])
})

test('buttons, swipes and the year list of the calendar stay between min and max', async () => {
  const { calendar, title, swipe, isDisabled } = await open({ from: '2025-01-20', min: '2025-01-15', max: '2025-02-28' })
  expect([isDisabled('Previous month'), isDisabled('Next month')]).toEqual([true, false])
  // Neither swipe may turn the month: the first would lead to December, before min, and 39 pixels
  // are one too few.
  await swipe(60)
  await swipe(-39)
  expect(title()).toBe('January 2025')
  await swipe(-40)
  // The second swipe would lead to March, after max, so the calendar stays in February.
  await swipe(-40)
  expect(title()).toContain('February 2025')

  await calendar.get('[data-testid="cal-label"]').trigger('click')
  expect([isDisabled('Previous year'), isDisabled('Next year')]).toEqual([true, true])
  expect(calendar.findAll('.month:not([disabled])').map(month => month.text())).toEqual(['Jan', 'Feb'])
})

test('the calendar turns to the month of its selected day when that changes', async () => {
  const { calendar, title } = await open({ from: '2025-03-07' })
  // Opens the list of months first, so the new day must also bring back the view of days, where
  // the last line looks for it.
  await calendar.get('[data-testid="cal-label"]').trigger('click')
  await calendar.setProps({ from: '2026-12-24' })
  expect(title()).toContain('December 2026')
  expect(calendar.find('[data-date="2026-12-24"][aria-pressed="true"]').exists()).toBe(true)
})

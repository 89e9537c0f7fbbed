// @vitest-environment happy-dom
import { enableAutoUnmount, mount } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import type { Book } from '@contract/records'
import { loadFallbackTexts } from '@/i18n'
import { updateSettingsSummary } from '@/stores/settingsSummary'
import AddToShelfSheet from './AddToShelfSheet.vue'

enableAutoUnmount(afterEach)
// The second test compares visible words, so the texts have to be loaded first.
beforeAll(loadFallbackTexts)
beforeEach(() => {
  setActivePinia(createPinia())
  updateSettingsSummary({ warnDisplay: 'tap' })
  // Months count from 0, so today is 14 March 2025. Just the date and timeouts are faked, and
  // promises run as usual.
  vi.useFakeTimers({ now: new Date(2025, 2, 14), toFake: ['Date', 'setTimeout', 'clearTimeout'] })
  // Vitest runs a function returned from beforeEach after the test, which brings back the real
  // clock.
  return () => vi.useRealTimers()
})

/**
 * Has just the fields that these tests need, hence the cast.
 */
const emma = { id: 'w1', title: 'Emma', avoid: ['war', 'illness'] } as unknown as Book

test('a book is added with its format, and a finished book also with its dates', async () => {
  const sheet = mount(AddToShelfSheet, { props: { book: emma } })
  const press = (testid: string) => sheet.get(`[data-testid="${testid}"]`).trigger('click')
  // The second tab stands for the ebook format, as the first emitted pick shows.
  await sheet.findAll('[role="tab"]')[1]?.trigger('click')
  await press('add-tbr')

  // Closes and reopens the sheet, which resets the format: the later picks have 'paper' again.
  await sheet.setProps({ book: null })
  await sheet.setProps({ book: emma })
  await press('add-read')
  // No dates were chosen, so the second pick has today as finishedOn and no startedOn.
  await press('add-read-done')

  await press('add-started')
  await sheet.get('[data-date="2025-03-07"]').trigger('click')
  await press('date-done')
  await press('add-finished')
  // The book was started on 7 March and today is the 14th, so neither the day before the start nor
  // tomorrow can be chosen as the finish.
  expect(sheet.get('[data-date="2025-03-06"]').attributes()).toHaveProperty('disabled')
  expect(sheet.get('[data-date="2025-03-15"]').attributes()).toHaveProperty('disabled')
  await sheet.get('[data-date="2025-03-08"]').trigger('click')
  await press('date-done')
  await press('add-read-done')

  expect(sheet.emitted('pick')).toEqual([
    ['tbr', { format: 'ebook' }],
    ['read', { finishedOn: '2025-03-14', format: 'paper' }],
    ['read', { startedOn: '2025-03-07', finishedOn: '2025-03-08', format: 'paper' }],
  ])
})

test('the sheet for adding a book warns about topics that the reader avoids', async () => {
  const sheet = mount(AddToShelfSheet, { props: { book: emma } })
  // The heading and both topics follow each other without whitespace in text().
  expect(sheet.get('[data-testid="warning-topics"]').text()).toBe('Trigger warningsWarIllness')
  updateSettingsSummary({ warnOnAdd: false })
  // A copy makes the book prop change, which passing the same object again would not.
  await sheet.setProps({ book: { ...emma } })
  expect(sheet.find('[data-testid="warning-topics"]').exists()).toBe(false)
})

// @vitest-environment happy-dom
import { enableAutoUnmount, mount } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { loadFallbackTexts } from '@/i18n'
import AddToShelfSheet from './AddToShelfSheet.vue'

enableAutoUnmount(afterEach)
beforeAll(loadFallbackTexts)
beforeEach(() => {
  setActivePinia(createPinia())
  vi.useFakeTimers({ now: new Date(2025, 2, 14), toFake: ['Date', 'setTimeout', 'clearTimeout'] })
  return () => vi.useRealTimers()
})

test('a book goes on the shelf with its format, and a read one with its dates', async () => {
  const sheet = mount(AddToShelfSheet, { props: { open: true, title: 'Emma' } })
  const press = (testid: string) => sheet.get(`[data-testid="${testid}"]`).trigger('click')
  await sheet.findAll('[role="tab"]')[1]?.trigger('click')
  await press('add-tbr')

  await sheet.setProps({ open: false })
  await sheet.setProps({ open: true })
  await press('add-read')
  await press('add-read-done')

  await press('add-started')
  await sheet.get('[data-date="2025-03-07"]').trigger('click')
  await press('date-done')
  await press('add-finished')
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

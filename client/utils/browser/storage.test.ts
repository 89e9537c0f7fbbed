// @vitest-environment happy-dom
import { afterEach, expect, test, vi } from 'vitest'
import { readStored, storedKeys, writeStored } from './storage'

afterEach(() => { vi.restoreAllMocks() })

test('what a full device refuses lasts as long as the page, and the older value is gone for good', () => {
  writeStored('clock.emma', 'running')
  vi.spyOn(localStorage, 'setItem').mockImplementation(() => { throw new DOMException('', 'QuotaExceededError') })
  writeStored('clock.emma', 'stopped')
  expect([readStored('clock.emma'), storedKeys('clock.'), localStorage.getItem('clock.emma')])
    .toEqual(['stopped', ['clock.emma'], null])

  window.dispatchEvent(new StorageEvent('storage', { key: 'clock.emma' }))
  expect(readStored('clock.emma'), 'discarded in another window').toBeNull()
})

// @vitest-environment happy-dom
import { afterEach, expect, test, vi } from 'vitest'
import { readStoredJson, storedKeys, writeStoredJson } from './storage'

afterEach(() => { vi.restoreAllMocks() })

test('what a full device refuses lasts as long as the page, and the older value is gone for good', () => {
  writeStoredJson('clock.emma', 'running')
  vi.spyOn(localStorage, 'setItem').mockImplementation(() => { throw new DOMException('', 'QuotaExceededError') })
  writeStoredJson('clock.emma', 'stopped')
  expect([readStoredJson('clock.emma'), storedKeys('clock.'), localStorage.getItem('clock.emma')])
    .toEqual(['stopped', ['clock.emma'], null])

  window.dispatchEvent(new StorageEvent('storage', { key: 'clock.emma' }))
  expect(readStoredJson('clock.emma'), 'discarded in another window').toBeNull()
})

// @vitest-environment happy-dom
import { afterEach, expect, test, vi } from 'vitest'
import { readStoredJson, storedKeys, writeStoredJson } from './storage'

afterEach(() => { vi.restoreAllMocks() })

test('keeps a value in memory if the storage is full, and removes the old one', () => {
  // Puts an old text into local storage, which the failed write below has to remove.
  writeStoredJson('clock.emma', 'running')
  vi.spyOn(localStorage, 'setItem').mockImplementation(() => { throw new DOMException('', 'QuotaExceededError') })
  writeStoredJson('clock.emma', 'stopped')
  // The value and its key now come from memory alone.
  expect([readStoredJson('clock.emma'), storedKeys('clock.'), localStorage.getItem('clock.emma')])
    .toEqual(['stopped', ['clock.emma'], null])

  // Browsers send this event only to the other windows, so the test dispatches it itself.
  window.dispatchEvent(new StorageEvent('storage', { key: 'clock.emma' }))
  expect(readStoredJson('clock.emma'), 'the value in memory is dropped when another window changes the entry').toBeNull()
})

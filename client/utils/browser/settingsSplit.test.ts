/*
 * Checks which row is highlighted for a settings page, and whether the page fits beside the list.
 */
import { expect, test } from 'vitest'
import { isSplitSettingsPath, splitDetailPath } from './settingsSplit'

// A trailing slash doesn't change the row, but `/settings` without one is the list alone, not a
// page beside it.
test.for([
  ['/settings', '/settings/privacy', false],
  ['/settings/', '/settings/privacy', true],
  ['/settings/blocked/', '/settings/privacy', true],
  ['/settings/shelves', '/settings/privacy', true],
  ['/settings/shelves-preview', '/settings/privacy', false],
  ['/settings/language/', '/settings/language', true],
  ['/', '/', false],
] as const)('the page %s highlights the row %s, and is shown beside the list: %s', ([path, row, beside]) => {
  expect(splitDetailPath(path)).toBe(row)
  expect(isSplitSettingsPath(path)).toBe(beside)
})

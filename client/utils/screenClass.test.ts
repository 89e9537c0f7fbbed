/*
 * Checks the widths on both sides of each limit, and the settings row to which a path belongs.
 */
import { expect, test } from 'vitest'
import { screenClassOf } from './screenClass'
import { isSplitSettingsPath, splitDetailPath } from './settingsSplit'

test.for([[699, 'phone'], [700, 'tablet'], [1099, 'tablet'], [1100, 'wide']] as const)('%i px: %s', ([width, name]) => {
  expect(screenClassOf(width)).toBe(name)
})

// A slash at the end makes a difference for `/settings/`. `/settings/shelves-preview` only shares
// its beginning with `/settings/shelves`, so it must not match.
test.for([
  ['/settings', '/settings/privacy', false],
  ['/settings/', '/settings/privacy', true],
  ['/settings/blocked/', '/settings/privacy', true],
  ['/settings/shelves', '/settings/privacy', true],
  ['/settings/shelves-preview', '/settings/privacy', false],
  ['/settings/language/', '/settings/language', true],
  ['/', '/', false],
] as const)('%s belongs to the row of %s', ([path, row, beside]) => {
  expect(splitDetailPath(path)).toBe(row)
  expect(isSplitSettingsPath(path)).toBe(beside)
})

/*
 * Checks how saved home settings are repaired and how books are picked, including entries that no
 * longer match anything.
 */
import { expect, test } from 'vitest'
import type { UserBook } from '@contract/records'
import { homePickBooks, isDateBlockVisible, normalizeHomeBlocks, toggleHomePick } from './homeBlocks'

test('keeps the reader’s order of blocks, and adds new ones', () => {
  const order = (saved?: Parameters<typeof normalizeHomeBlocks>[0]) =>
    normalizeHomeBlocks(saved).map(({ key, visible }) => visible ? key : `(${key})`).join(' ')
  expect(order()).toBe('continue goals stamps recap buddy readalong')
  // `date` isn't a block, the second `goals` is a duplicate, and `stamps` without a `visible`
  // field counts as visible.
  const saved = [{ key: 'goals', visible: false }, { key: 'date', visible: false }, { key: 'stamps' }, { key: 'goals' }]
  // `recap` is inserted right after `stamps`, while the other missing blocks go to the end.
  expect(order(saved)).toBe('(goals) stamps recap continue buddy readalong')
  expect([isDateBlockVisible(saved), isDateBlockVisible(null)]).toEqual([false, true])
})

test('shows the chosen books on home, or else a suggested one', () => {
  const reading = ['emma', 'oz', 'dracula'].map(id => ({ id }) as UserBook)
  const shown = (chosen: string[], automatic: string | null) =>
    homePickBooks(reading, chosen, automatic).map(({ id }) => id)
  expect(shown(['dracula', 'gone', 'emma'], 'oz')).toEqual(['dracula', 'emma'])
  expect(shown(['gone'], 'oz')).toEqual(['oz'])
  // If neither a choice nor the suggestion is found, the first book being read is shown.
  expect(shown([], 'gone')).toEqual(['emma'])
  expect(homePickBooks([], ['emma'], 'emma')).toEqual([])
  // Two books are the maximum, so a third is ignored.
  expect(toggleHomePick(['emma', 'oz'], 'dracula')).toEqual(['emma', 'oz'])
})

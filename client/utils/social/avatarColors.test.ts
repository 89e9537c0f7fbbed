/*
 * Pins the colours that the hash of a name picks, with and without theme colours.
 */
import { expect, test } from 'vitest'
import { avatarColors } from './avatarColors'

test('a name always gets the same colours, in the theme and on a canvas', () => {
  expect(avatarColors('')).toEqual({ bg: 'var(--c3)', ink: '#2A1228' })
  expect(avatarColors('bookworm_2025', true)).toEqual({ bg: '#B88AA8', ink: '#2A1228' })
  expect(avatarColors('📚reader')).toEqual({ bg: 'var(--c2)', ink: 'var(--on)' })
  // This name hashes to 3344067, and 3344067 % 6 = 3 picks a pair without theme colours, so both
  // calls agree.
  expect(avatarColors('mara')).toEqual(avatarColors('mara', true))
})

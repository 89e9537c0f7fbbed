import { expect, test } from 'vitest'
import { avatarColors } from './avatarColors'

test('always returns the same colours for a name, from the theme or for a canvas', () => {
  expect(avatarColors('')).toEqual({ bg: 'var(--c3)', ink: '#2A1228' })
  expect(avatarColors('bookworm_2025', true)).toEqual({ bg: '#B88AA8', ink: '#2A1228' })
  expect(avatarColors('📚reader')).toEqual({ bg: 'var(--c2)', ink: 'var(--on)' })
  expect(avatarColors('mara')).toEqual(avatarColors('mara', true))
})

import { expect, test } from 'vitest'
import { relativeLuminance } from '../covers/colours'
import { avatarColors } from './avatarColors'

test('a name keeps its colours, from the theme or for a canvas', () => {
  expect(avatarColors('')).toEqual({ bg: 'var(--c3)', ink: '#1A0B19' })
  expect(avatarColors('bookworm_2025', true)).toEqual({ bg: '#B88AA8', ink: '#2A1228' })
  expect(avatarColors('📚reader')).toEqual({ bg: 'var(--c2)', ink: 'var(--on)' })
  expect(avatarColors('mara')).toEqual(avatarColors('mara', true))
})

test('an initial can be read on every colour', () => {
  const contrasts = [...'abcdef'].map(name => {
    const { bg, ink } = avatarColors(name, true)
    const [dark = 0, light = 0] = [bg, ink].map(relativeLuminance).sort((a, b) => a - b)
    return (light + 0.05) / (dark + 0.05)
  })
  expect(Math.min(...contrasts)).toBeGreaterThan(4.5)
})

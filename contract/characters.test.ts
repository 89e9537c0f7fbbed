/*
 * Checks that an initial is a whole visible character, even for flags, joined emoji and combining
 * accents.
 */
import { expect, it } from 'vitest'
import { initialOf } from './characters'

it.each([
  [' ada', 'A'], ['🇩🇪 Max', '🇩🇪'], ['👩‍🚀Mara', '👩‍🚀'], ['E\u0301mile', 'E\u0301'], ['', '?'],
])('returns the initial of %j: %j', (name, initial) => expect(initialOf(name)).toBe(initial))

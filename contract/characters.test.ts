import { expect, it } from 'vitest'
import { initialOf } from './characters'

it.each([
  [' ada', 'A'], ['🇩🇪 Max', '🇩🇪'], ['👩‍🚀Mara', '👩‍🚀'], ['E\u0301mile', 'E\u0301'], ['', '?'],
])('the initial of %j is %j', (name, initial) => expect(initialOf(name)).toBe(initial))

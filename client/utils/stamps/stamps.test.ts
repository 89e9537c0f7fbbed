// @vitest-environment happy-dom
import { expect, test } from 'vitest'
import { stampDesigns } from './designs'
import { stampVariant } from './noise'
import { stampSvg } from './stampSvg'

// In JavaScript -1 % 4 is -1, so 4 is added before the second remainder: (-1 + 4) % 4 = 3.
test.for([[0, 0], [5, 1], [-1, 3], [-4, 0]])('the seed %i selects the noise variant %i', ([seed, variant]) => {
  expect(stampVariant(seed ?? 0)).toBe(variant)
})

test('returns a complete SVG for every stamp, even of an unknown kind', () => {
  for (const kind of Object.keys(stampDesigns)) {
    // The parser doesn't throw on malformed XML but returns a document with a `parsererror`
    // element.
    const document = new DOMParser().parseFromString(stampSvg(kind, { size: 88 }), 'image/svg+xml')
    expect(document.querySelector('parsererror'), kind).toBeNull()
  }
  expect(stampSvg('western', { size: 88 })).toBe(stampSvg('basis', { size: 88 }))
})

test('writes texts only on large stamps, and escapes them', () => {
  const words = { size: 88, top: 'READ', name: 'Crime & "punishment" <3' }
  // Capitals come before escaping, or the entity would become `&AMP;`, which XML doesn't know.
  // Quotes may stay as they are in element text.
  expect(stampSvg('thriller', { ...words, large: true })).toContain('>CRIME &amp; "PUNISHMENT" &lt;3<')
  expect(stampSvg('thriller', words)).toBe(stampSvg('thriller', { size: 88 }))
})

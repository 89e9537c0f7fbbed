/*
 * Checks which texts of a generated cover get a `textLength`, using a predictable text width
 * instead of measured glyphs.
 */
import { expect, test, vi } from 'vitest'
import { coverArtSpec } from '@/utils/covers/coverArt'
import { spineCoverMarkup } from './spineCoverMarkup'

/** Capitals are twice as wide as other letters. */
vi.mock('@/utils/texts/textWidth', () => ({
  // "MOMMY WARS" counts as 19 units, nine capitals of two and a space, which makes 66.5 at 10px.
  textWidth: (text: string, font: string) => text.replace(/[A-Z]/g, '  ').length * Number(/([\d.]+)px/.exec(font)?.[1]) * 0.35,
}))

test.for([
  ['Extraordinary', 'Jane Austen', []],
  ['MOMMY WARS', 'Jane Austen', ['MOMMY WARS']],
  ['Emma', 'Annette von Droste-Hülshoff zu Hülshoff', ['A. von Droste-Hülshoff zu Hülshoff']],
] as const)('narrows only the texts of "%s" by %s that are wider than the cover: %j', ([title, author, narrowedTexts]) => {
  const markup = spineCoverMarkup(coverArtSpec(title, author, null, 'basis'), null)
  expect([...markup.matchAll(/textLength[^>]*>([^<]*)/g)].map(([, text]) => text)).toEqual(narrowedTexts)
})

/*
 * Checks the generated SVG covers: the style chosen for a title, its division into lines, and the
 * place and size of the texts. Positions and sizes are read back from the markup by regular
 * expressions, so these depend on the order and notation of the attributes.
 */
import { expect, test, vi } from 'vitest'
import { coverStyleForTitle, coverTitleLines, titleCoverMarkup, titleCoverStyles } from './titleCover'

// Makes a character half as wide as the font size, so that widths can be calculated without real
// fonts.
vi.mock('../texts/textWidth', () => ({ textWidth: (text: string, font: string) => text.length * parseFloat(font) / 2 }))

test('always chooses the same cover style for a title', () => {
  // Fixed indices reveal a change to the hash or to the order of the colours, which would give
  // existing titles another cover.
  expect([titleCoverStyles.indexOf(coverStyleForTitle('')), titleCoverStyles.indexOf(coverStyleForTitle('abc'))]).toEqual([5, 3])
})

test.each([
  ['a small house by the quiet river at night', ['a small', 'house by the', 'quiet river…']],
  ['  Uncle  Tom ', ['Uncle Tom']],
  ['Extraordinarily Incomprehensible', ['Extraordinarily', 'Incomprehensible']],
  ['Twelve chars and one', ['Twelve chars', 'and one']],
  ['One, twothree four-five-six seveneight', ['One,', 'twothree', 'four-five-six…']],
  ['  ', []],
])('splits the title "%s" into lines', (title, lines) => {
  expect(coverTitleLines(title)).toEqual(lines)
})

test('positions the texts on a cover, and escapes markup', () => {
  const heights = (title: string, author?: string) =>
    [...titleCoverMarkup(title, author).matchAll(/<text x="50" y="(\d+)"/g)].map(([, y]) => Number(y))

  expect(heights('The Wonderful Wizard of Oz', 'L. Frank Baum')).toEqual([26, 43, 60, 77])
  expect(heights('Emma', 'Jane Austen')).toEqual([34, 51])
  expect(heights('Emma', '')).toEqual([34])
  expect(heights('', 'Anonymous')).toEqual([34])
  expect(titleCoverMarkup('<script>', 'A & B')).toMatch(/>&lt;script&gt;<.*>A &amp; B</)
})

test('reduces the font size of a title or author that is wider than the frame', () => {
  const sizes = (title: string, author: string) =>
    [...titleCoverMarkup(title, author).matchAll(/font-size="([\d.]+)"/g)].map(([, size]) => Number(size))

  expect(sizes('Emma', 'Jane Austen')).toEqual([15, 7])
  // The longest word has 20 characters: 20 × 15 / 2 = 150 units, so 15 × 84 / 150 = 8.4 for both
  // lines. The author takes 94.5 units at size 7, which gives 6.2.
  expect(sizes('Die Weihnachtsgeschichte', 'Annette von Droste-Hülshoff')).toEqual([8.4, 8.4, 6.2])
})

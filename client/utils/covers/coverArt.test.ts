/*
 * Checks the parts of a generated cover: its colours and motif, the lines of the title and the
 * short form of the author.
 */
import { expect, test } from 'vitest'
import { authorShortName, coverArtSpec, spineTitleLines } from './coverArt'

test('always generates the same cover for a book', () => {
  // These values depend on the hash of the title and on the order of the palettes and motifs, so
  // changing either gives books other covers.
  expect(coverArtSpec('Dune', 'Frank Herbert', null, 'basis')).toEqual({
    bg: '#E09E7E', ink: '#2A1620', mark: '#8E6154', motif: 'moon', lines: ['Dune'], author: 'F. Herbert',
  })
  // The mark lies 45% of the way from background to ink: red goes from 51 towards 250 and ends at
  // 141, or 8D.
  expect(coverArtSpec('Dune', null, '#3366cc', 'basis')).toMatchObject({ bg: '#3366CC', ink: '#FAF0E0', mark: '#8DA4D5' })
  // Without the `#`, the text isn't a colour, so the palette is used.
  expect(coverArtSpec('Dune', null, '3366cc', 'basis').bg).toBe('#E09E7E')
})

test.for([
  ['Harry Potter and the Philosopher’s Stone', ['Harry', 'Potter and', 'the…']],
  ['The Old Man  at Sea', ['The Old', 'Man at Sea']],
  ['Extraordinarily', ['Extraordinarily']],
  ['色彩を持たない多崎つくると、彼の巡礼の年', ['色彩を持たない多崎', 'つくると、彼の巡礼の', '年']],
] as const)('splits the title "%s" into lines: %j', ([title, lines]) => expect(spineTitleLines(title)).toEqual(lines))

// Only the first word is cut to its initial, so "J.R.R." loses two letters, while "J. K." keeps
// both.
test.for([
  ['Plato', 'Plato'],
  ['J.R.R. Tolkien', 'J. Tolkien'],
  ['J. K. Rowling', 'J. K. Rowling'],
  ['Gabriel García Márquez', 'G. García Márquez'],
  ['夏目 漱石', '夏目 漱石'],
  ['  ', ''],
] as const)('shortens the author "%s" to "%s"', ([author, short]) => expect(authorShortName(author)).toBe(short))

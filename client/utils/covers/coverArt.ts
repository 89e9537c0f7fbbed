import type { SkinId } from '@contract/bookcases'
import { fnv1a32, isColour } from '@contract/colours'
import type { Colour } from '@contract/records'
import { mixColors, relativeLuminance } from './colours'
import { skinMotifs, type MotifKey } from './coverMotifs'
import { coverPalettes } from './coverPalettes'
import { coverTitleLines } from './titleCover'

/** The generated cover of a book without a picture. With the same skin, a book always gets the same cover. */
export interface CoverArt {
  bg: Colour
  /** Colour of the texts and the frame. */
  ink: Colour
  /** Colour of the motif. */
  mark: Colour
  motif: MotifKey
  /** Title in at most three lines. */
  lines: string[]
  author: string
}

export const coverInkDark = '#2A1620'
export const coverInkLight = '#FAF0E0'

const maxLineLength = 10

const byHash = <Choice>(text: string, choices: readonly Choice[]) => choices[fnv1a32(text) % choices.length] as Choice

/** Returns the colour that the reader has chosen, or one from the palette of the skin. */
export function coverBackground(title: string, coverColor: string | null | undefined, skin: SkinId): Colour {
  return isColour(coverColor) ? coverColor.toUpperCase() : byHash(title, coverPalettes[skin])
}

export const spineTitleLines = (title: string) => coverTitleLines(title, maxLineLength)

const startsWithFamilyName = /^[\p{sc=Han}\p{sc=Hiragana}\p{sc=Katakana}\p{sc=Hangul}]/u

/** Shortens the first name: "F. Herbert" for Frank Herbert. Japanese, Chinese and Korean names stay whole. */
export function authorShortName(author: string | null | undefined): string {
  const name = (author ?? '').trim()
  const [first = '', ...others] = name.split(/\s+/)
  if (startsWithFamilyName.test(name)) return name
  return others.length ? `${[...first][0]}. ${others.join(' ')}` : first
}

export function coverArtSpec(
  title: string, author: string | null | undefined, coverColor: string | null | undefined, skin: SkinId,
): CoverArt {
  const bg = coverBackground(title, coverColor, skin)
  const ink = relativeLuminance(bg) > 0.3 ? coverInkDark : coverInkLight
  return {
    bg,
    ink,
    mark: mixColors(bg, ink, 0.45),
    motif: byHash(`${title}#m`, skinMotifs[skin]),
    lines: spineTitleLines(title),
    author: authorShortName(author),
  }
}

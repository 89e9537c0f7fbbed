import type { StampDesign } from '@contract/keys'
import type { Colour } from '@contract/records'
import * as glyphs from './glyphs'

export interface Design {
  ink: Colour
  /** SVG in a square of 100. White parts are printed, and black ones stay blank. */
  glyph: string
}

export const stampDesigns: Record<StampDesign, Design> = {
  winter: { ink: '#3B5BA5', glyph: glyphs.winter },
  spring: { ink: '#B83A72', glyph: glyphs.spring },
  summer: { ink: '#B5611A', glyph: glyphs.summer },
  autumn: { ink: '#9A4718', glyph: glyphs.autumn },
  basis: { ink: '#46233F', glyph: glyphs.basis },
  romance: { ink: '#A83250', glyph: glyphs.romance },
  dark: { ink: '#9C1830', glyph: glyphs.dark },
  romantasy: { ink: '#7A2E8E', glyph: glyphs.romantasy },
  fantasy: { ink: '#2F4A8C', glyph: glyphs.fantasy },
  ya: { ink: '#6B3FC4', glyph: glyphs.ya },
  cozy: { ink: '#4F6B3A', glyph: glyphs.cozy },
  thriller: { ink: '#24242A', glyph: glyphs.thriller },
  horror: { ink: '#8E1B12', glyph: glyphs.horror },
  scifi: { ink: '#0E6F6C', glyph: glyphs.scifi },
  freeze: { ink: '#6A5565', glyph: glyphs.freeze },
}

/** Returns the design of a stamp. An unknown kind gets the default one. */
export const stampDesign = (kind: string): Design => stampDesigns[kind as StampDesign] ?? stampDesigns.basis

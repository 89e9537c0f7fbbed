import type { DayState, MainGenre, StampDesign, StampStyle } from '@contract/keys'
import type { Day } from '@contract/records'
import { seasonOfMonth } from '@contract/seasons'

const genreDesigns: Partial<Record<MainGenre, StampDesign>> = {
  romance: 'romance', dark_romance: 'dark', romantasy: 'romantasy', fantasy: 'fantasy', cozy_fantasy: 'cozy',
  young_adult: 'ya', thriller: 'thriller', crime: 'thriller', horror: 'horror', scifi: 'scifi',
}

/** The design of a stamp depends on the genre of the day's book, or else on the reader's style. */
export function stampDesign(state: DayState, day: Day, genre: MainGenre | null, style: StampStyle): StampDesign | null {
  if (state === 'freeze') return 'freeze'
  if (state !== 'stamp') return null
  const genreDesign = genre && genreDesigns[genre]
  if (genreDesign) return genreDesign
  if (style === 'season') return seasonOfMonth(day)
  return style === 'roman' ? 'romance' : style
}

import type { Season } from '@contract/keys'

/** The names of the seasons in the seven languages of Ruvo. */
export const seasonWords: Record<Season, string[]> = {
  winter: ['winter', 'hiver', 'invierno', 'inverno', 'zima'],
  spring: ['spring', 'lente', 'frühling', 'printemps', 'primavera', 'wiosna'],
  summer: ['summer', 'zomer', 'sommer', 'été', 'verano', 'verão', 'lato'],
  autumn: ['autumn', 'fall', 'herfst', 'herbst', 'automne', 'otoño', 'outono', 'jesień'],
}

export const wholeWordPattern = (words: readonly string[]) => new RegExp(`(?<!\\p{L})(${words.join('|')})(?!\\p{L})`, 'iu')

import type { Season } from '@contract/keys'

/** As they are written, in the seven languages. */
export const seasonWords: Record<Season, string[]> = {
  winter: ['winter', 'hiver', 'invierno', 'inverno', 'zima'],
  spring: ['spring', 'lente', 'frühling', 'printemps', 'primavera', 'wiosna'],
  summer: ['summer', 'zomer', 'sommer', 'été', 'verano', 'verão', 'lato'],
  autumn: ['autumn', 'fall', 'herfst', 'herbst', 'automne', 'otoño', 'outono', 'jesień'],
}

export const wholeWordPattern = (words: readonly string[]) => new RegExp(`(?<!\\p{L})(${words.join('|')})(?!\\p{L})`, 'iu')

const segmenter = new Intl.Segmenter()

/** The characters of a text as readers see them: an emoji or a letter with its accents is one, however it is stored. */
export const charactersOf = (text: string): string[] => Array.from(segmenter.segment(text), ({ segment }) => segment)

/** Stands for somebody without a picture. */
export const initialOf = (name: string): string => charactersOf(name.trim())[0]?.toUpperCase() ?? '?'

/** As much of a text as the server takes, which counts UTF-16 units: none of its characters is cut in two. */
export function truncateText(text: string, most: number): string {
  let cut = ''
  for (const character of charactersOf(text)) {
    if (cut.length + character.length > most) break
    cut += character
  }
  return cut
}

const segmenter = new Intl.Segmenter()

/** Splits a text into visible characters. An emoji or an accented letter is one, even if it has several code points. */
export const charactersOf = (text: string): string[] => Array.from(segmenter.segment(text), ({ segment }) => segment)

/** The letter shown for a person without a profile picture. */
export const initialOf = (name: string): string => charactersOf(name.trim())[0]?.toUpperCase() ?? '?'

/** Shortens a text to a number of UTF-16 units, which the server's limits count, without cutting a character in two. */
export function truncateText(text: string, maxLength: number): string {
  let truncated = ''
  for (const character of charactersOf(text)) {
    if (truncated.length + character.length > maxLength) break
    truncated += character
  }
  return truncated
}

/** Returns a function that splits texts, in Firefox before version 125 only into code points. */
export function createTextSplitter(granularity: 'grapheme' | 'word'): (text: string) => string[] {
  if (!('Segmenter' in Intl)) return text => [...text]
  const segmenter = new Intl.Segmenter(undefined, { granularity })
  return text => Array.from(segmenter.segment(text), ({ segment }) => segment)
}

/** Splits a text into visible characters. An emoji or an accented letter is one, even if it has several code points. */
export const charactersOf = createTextSplitter('grapheme')

/** The letter shown for a person without a profile picture. */
export const initialOf = (name: string): string => charactersOf(name.trim())[0]?.toUpperCase() ?? '?'

/** Shortens a text without cutting a character in two. Like the server's limits, `maxLength` counts UTF-16 units. */
export function truncateText(text: string, maxLength: number): string {
  let truncated = ''
  for (const character of charactersOf(text)) {
    if (truncated.length + character.length > maxLength) break
    truncated += character
  }
  return truncated
}

import { createTextSplitter } from '@contract/characters'

/**
 * Splits a text into words and spaces, but not at non-breaking ones, as in `14 %` or a French `8 820`.
 * Japanese, Chinese and Thai words are separated, too, though there are no spaces between them.
 */
export const wordsAndSpaces = (text: string) =>
  text.split(/([^\S\u00A0\u202F]+)/).filter(Boolean)
    .flatMap(part => unspacedScript.test(part) ? splitUnspacedWords(part) : part)

const unspacedScript = /[\p{sc=Han}\p{sc=Hiragana}\p{sc=Katakana}\p{sc=Thai}\p{sc=Lao}\p{sc=Khmer}\p{sc=Myanmar}]/u
const segmentWords = createTextSplitter('word')

// A line may neither end with an opening bracket nor start with a comma, a closing bracket or a repetition mark like 々.
const needsNextWord = /[\p{Ps}\p{Pi}\p{Zs}"']$/u
const needsPreviousWord = /^[\p{Pe}\p{Pf}\p{Po}\p{Pd}\p{Zs}\p{Lm}\p{M}]/u

function splitUnspacedWords(text: string): string[] {
  const words: string[] = []
  for (const segment of segmentWords(text)) {
    const previous = words.at(-1) ?? ''
    const isBesideUnspacedScript = unspacedScript.test(previous) || unspacedScript.test(segment)
    const canBreak = isBesideUnspacedScript && !needsNextWord.test(previous) && !needsPreviousWord.test(segment)
    if (canBreak || !previous) words.push(segment)
    else words.splice(-1, 1, previous + segment)
  }
  return words
}

/** Puts words on one line as long as it fits. The last allowed line gets all remaining words. */
export function wrapWords(text: string, fits: (line: string) => boolean, maxLines = Infinity): string[] {
  const lines: string[] = []
  let space = ''
  for (const part of wordsAndSpaces(text)) {
    if (!part.trim()) {
      space = ' '
      continue
    }
    const extendedLine = `${lines.at(-1)}${space}${part}`
    const staysOnLine = lines.length > 0 && (lines.length === maxLines || fits(extendedLine))
    if (staysOnLine) lines.splice(-1, 1, extendedLine)
    else lines.push(part)
    space = ''
  }
  return lines
}

import { numberSpellings } from './spellingVariants'

// Words that are almost alike, as people type them who have only heard of a book. All are written as `search_key` does.

/** In how many letters one may be wrong: a fourth counts as the word that was meant, a third is only suggested. */
export type Tolerance = 4 | 3

function mostWrong(word: string, tolerance: Tolerance): number {
  return tolerance === 4 && word.length <= 4 ? 0 : Math.floor(word.length / tolerance)
}

export interface FuzzyMatch {
  /** The words that were meant, by those of the text. */
  corrections: Map<string, string>
  /** Letters that were wrong. */
  wrongLetters: number
}

/** How a text resembles the titles and authors of a work; null when one of its words resembles none of theirs. */
export function fuzzyMatch(text: string, searchText: string, tolerance: Tolerance): FuzzyMatch | null {
  const known = searchText.split(/[|~]/).flatMap(phrase => withJoined(phrase.trim().split(' ')))
  const corrections = new Map<string, string>()
  let wrongLetters = 0
  for (const word of text.split(' ')) {
    const most = mostWrong(word, tolerance)
    const forms = numberSpellings(word)
    const alike = known
      .filter(([other]) => other[0] === word[0] && Math.abs(other.length - word.length) <= most)
      .map(([other, written]) => ({ written, wrong: distance(word, other) }))
      .concat(known.some(([other]) => forms.includes(other)) ? { written: word, wrong: 0 } : [])
      .filter(other => other.wrong <= most)
      .sort((a, b) => a.wrong - b.wrong)[0]
    if (!alike) return null
    corrections.set(word, alike.written)
    wrongLetters += alike.wrong
  }
  return { corrections, wrongLetters }
}

/** Most words that anybody writes together: hungergames, jrrtolkien */
const mostJoined = 4

/** The words of a phrase and neighbours written together, each with how it is written there. */
function withJoined(words: string[]): [joined: string, written: string][] {
  return words.flatMap((_, from) => Array.from({ length: Math.min(mostJoined, words.length - from) }, (_, more) => {
    const some = words.slice(from, from + more + 1)
    return [some.join(''), some.join(' ')] as [string, string]
  }))
}

/** Letters that are missing, added or changed between two words; two swapped ones count as one. */
function distance(a: string, b: string): number {
  let [before, last] = [[] as number[], Array.from({ length: b.length + 1 }, (_, at) => at)]
  for (let i = 1; i <= a.length; i++) {
    const next = [i]
    for (let j = 1; j <= b.length; j++) {
      const isSwapped = a[i - 1] === b[j - 2] && a[i - 2] === b[j - 1]
      next.push(Math.min(
        (last[j] ?? 0) + 1,
        (next[j - 1] ?? 0) + 1,
        (last[j - 1] ?? 0) + Number(a[i - 1] !== b[j - 1]),
        isSwapped && i > 1 && j > 1 ? (before[j - 2] ?? 0) + 1 : Infinity,
      ))
    }
    [before, last] = [last, next]
  }
  return last[b.length] ?? 0
}

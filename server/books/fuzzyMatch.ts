import { numberSpellings } from './spellingVariants'

// Recognises misspelled titles and names. All texts must be normalized by `search_key`.

/** One letter in this many may be wrong. With one in four a work is found; with one in three it is only suggested. */
export type Tolerance = 4 | 3

function maxWrongLetters(word: string, tolerance: Tolerance): number {
  const mustBeExact = tolerance === 4 && word.length <= 4
  return mustBeExact ? 0 : Math.floor(word.length / tolerance)
}

export interface FuzzyMatch {
  /** The correct word for each word of the text. */
  corrections: Map<string, string>
  wrongLetters: number
}

/** Finds a similar word in a work's titles and authors for each word of the text. Returns null if any word has none. */
export function fuzzyMatch(text: string, searchText: string, tolerance: Tolerance): FuzzyMatch | null {
  const knownWords = searchText.split(/[|~]/).flatMap(phrase => joinNeighbours(phrase.trim().split(' ')))
  const corrections = new Map<string, string>()
  let wrongLetters = 0
  for (const word of text.split(' ')) {
    const maxDistance = maxWrongLetters(word, tolerance)
    const spellings = numberSpellings(word)
    const isKnown = knownWords.some(([joined]) => spellings.includes(joined))
    const [bestMatch] = knownWords
      .filter(([joined]) => joined[0] === word[0] && Math.abs(joined.length - word.length) <= maxDistance)
      .map(([joined, spaced]) => ({ correction: spaced, distance: editDistance(word, joined) }))
      .concat(isKnown ? { correction: word, distance: 0 } : [])
      .filter(({ distance }) => distance <= maxDistance)
      .sort((a, b) => a.distance - b.distance)
    if (!bestMatch) return null
    corrections.set(word, bestMatch.correction)
    wrongLetters += bestMatch.distance
  }
  return { corrections, wrongLetters }
}

/** The highest number of words that readers write as one: hungergames, jrrtolkien */
const maxJoinedWords = 4

/** Returns each word and each group of neighbouring words of a phrase, without and with spaces. */
function joinNeighbours(words: string[]): [joined: string, spaced: string][] {
  return words.flatMap((_, start) => {
    const maxCount = Math.min(maxJoinedWords, words.length - start)
    return Array.from({ length: maxCount }, (_, index): [string, string] => {
      const neighbours = words.slice(start, start + index + 1)
      return [neighbours.join(''), neighbours.join(' ')]
    })
  })
}

/** Counts the letters that are missing, added or changed between two words. Two swapped letters count as one. */
function editDistance(a: string, b: string): number {
  let rowBeforePrevious: number[] = []
  let previousRow = Array.from({ length: b.length + 1 }, (_, column) => column)
  for (let i = 1; i <= a.length; i++) {
    const row = [i]
    for (let j = 1; j <= b.length; j++) {
      const isSwapped = i > 1 && j > 1 && a[i - 1] === b[j - 2] && a[i - 2] === b[j - 1]
      const missing = (previousRow[j] ?? 0) + 1
      const added = (row[j - 1] ?? 0) + 1
      const changed = (previousRow[j - 1] ?? 0) + Number(a[i - 1] !== b[j - 1])
      const swapped = isSwapped ? (rowBeforePrevious[j - 2] ?? 0) + 1 : Infinity
      row.push(Math.min(missing, added, changed, swapped))
    }
    [rowBeforePrevious, previousRow] = [previousRow, row]
  }
  return previousRow[b.length] ?? 0
}

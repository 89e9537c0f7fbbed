import { numberSpellings } from './spellingVariants'

// Recognises misspelled titles and names. All texts must be normalized by `search_key`.

/** Words may have one error per this many letters. Strict matches are results, lenient ones suggest a correction. */
const lettersPerError = { strict: 4, lenient: 3 }
export type Tolerance = keyof typeof lettersPerError

function maxWrongLetters(word: string, tolerance: Tolerance): number {
  const mustBeExact = tolerance === 'strict' && word.length <= 4
  return mustBeExact ? 0 : Math.floor(word.length / lettersPerError[tolerance])
}

/** Finds a similar word in a work's titles and authors for each searched word. Returns null if any word has none. */
export function fuzzyMatch(searchedText: string, titlesAndAuthors: string, tolerance: Tolerance) {
  const separateNames = titlesAndAuthors.split(/[|~]/).map(name => name.trim())
  const knownWords = separateNames.flatMap(name => joinNeighbours(name.split(' ')))
  const corrections = new Map<string, string>()
  let wrongLetters = 0
  for (const word of searchedText.split(' ')) {
    const bestMatch = findSimilarWord(word, knownWords, maxWrongLetters(word, tolerance))
    if (!bestMatch) return null
    corrections.set(word, bestMatch.correction)
    wrongLetters += bestMatch.distance
  }
  return { corrections, wrongLetters }
}

function findSimilarWord(word: string, knownWords: KnownWord[], maxDistance: number) {
  const sameWord = knownWords.find(({ joined }) => joined === word)
  if (sameWord) return { correction: sameWord.spaced, distance: 0 }
  const spellings = numberSpellings(word)
  const isKnownNumber = knownWords.some(({ joined }) => spellings.includes(joined))
  if (isKnownNumber) return { correction: word, distance: 0 }
  const [closest] = knownWords
    .filter(({ joined }) => joined[0] === word[0] && Math.abs(joined.length - word.length) <= maxDistance)
    .map(({ joined, spaced }) => ({ correction: spaced, distance: editDistance(word, joined) }))
    .filter(({ distance }) => distance <= maxDistance)
    .sort((a, b) => a.distance - b.distance)
  return closest
}

/** One or more neighbouring words of a title or name, without and with spaces. */
interface KnownWord { joined: string, spaced: string }

/** The highest number of words that readers write as one: hungergames, jrrtolkien */
const maxJoinedWords = 4

function joinNeighbours(words: string[]): KnownWord[] {
  return words.flatMap((_, start) => {
    const nextWords = words.slice(start, start + maxJoinedWords)
    return nextWords.map((_, index) => {
      const neighbours = nextWords.slice(0, index + 1)
      return { joined: neighbours.join(''), spaced: neighbours.join(' ') }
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

import type { Id } from '@contract/records'
import type { Candidate } from './pool'
import type { Taste } from './taste'

/** Compares works by several scores, highest first. The first score that differs decides, or else the id. */
export function byHighestScore(...scores: ((work: Candidate) => number)[]) {
  return (a: Candidate, b: Candidate) => {
    for (const score of scores) if (score(a) !== score(b)) return score(b) - score(a)
    return a.id < b.id ? -1 : 1
  }
}

/** Rankings begin with this score, so that works which the reader can't read in their language come last. */
export const languageScore = (work: Candidate) => Number(work.fitsLanguage)
const coverScore = (work: Candidate) => Number(work.hasCover)
/** Readers recognise a widely read work even without a cover. */
export const recognitionScore = (work: Candidate) => work.isWidelyRead ? 2 : coverScore(work)

const neutralRating = 3
const assumedNeutralRatings = 2
const languageCount = 7
/** A title in the reader's language is worth more than translations into all other languages. */
const ownTitleBonus = 1.5
const widelyReadBonus = 0.5

export function rankByTaste(works: readonly Candidate[], taste: Taste): Candidate[] {
  const scores = new Map(works.map(work => [work.id, overallScore(work, taste)]))
  return works.toSorted(byHighestScore(
    languageScore, work => scores.get(work.id) ?? 0, work => work.readers, recognitionScore))
}

/** Adds up taste, ratings and fame. Few ratings count less, so that one reader's five stars don't make a classic. */
function overallScore(work: Candidate, taste: Taste): number {
  const { rating, ratings: ratingCount, languages, hasOwnTitle, isWidelyRead } = work
  const deviation = (rating ?? neutralRating) - neutralRating
  const ratingScore = neutralRating + deviation * ratingCount / (ratingCount + assumedNeutralRatings)
  const fameScore = hasOwnTitle ? ownTitleBonus : Math.min(1, languages.length / languageCount)
  return taste.score(work) + ratingScore + fameScore + (isWidelyRead ? widelyReadBonus : 0)
}

const tipsInView = 10

/** Sorts the tips in view: those in the reader's language first, then those with `isFirst`, then those with a cover. */
export function coversFirst(works: readonly Candidate[], isFirst = (_: Candidate) => false): Candidate[] {
  const tips = works.slice(0, tipsInView).sort((a, b) =>
    languageScore(b) - languageScore(a)
    || Number(isFirst(b)) - Number(isFirst(a))
    || coverScore(b) - coverScore(a))
  return [...tips, ...works.slice(tipsInView)]
}

export function limitPerAuthor(works: readonly Candidate[], maxPerAuthor: number): Candidate[] {
  const counts = new Map<Id, number>()
  return works.filter(({ authors }) => {
    if (authors.some(author => (counts.get(author) ?? 0) >= maxPerAuthor)) return false
    for (const author of authors) counts.set(author, (counts.get(author) ?? 0) + 1)
    return true
  })
}

import type { Id } from '@contract/records'
import type { Candidate } from './pool'
import type { Taste } from './taste'

/** Highest first; the first figure that differs decides, and at last the id. */
export function byHighestScore(...scores: ((work: Candidate) => number)[]) {
  return (a: Candidate, b: Candidate) => {
    for (const score of scores) if (score(a) !== score(b)) return score(b) - score(a)
    return a.id < b.id ? -1 : 1
  }
}

/** Works without an edition in the reader's language come after all others of a list. */
export const languageScore = (work: Candidate) => Number(work.fitsLanguage)
const coverScore = (work: Candidate) => Number(work.hasCover)
/** What everybody has heard of needs no cover to be recognised. */
export const recognitionScore = (work: Candidate) => work.isWidelyRead ? 2 : coverScore(work)

const neutralRating = 3
const languageCount = 7
/** A book that is known by a title in the reader's language tells more than one that has come out in all others. */
const ownTitleBonus = 1.5
const widelyReadBonus = 0.5

/** What suits a taste best comes first. */
export function rankByTaste(works: readonly Candidate[], taste: Taste): Candidate[] {
  const scores = new Map(works.map(work => [work.id, scoreOf(work, taste)]))
  return works.toSorted(byHighestScore(
    languageScore, work => scores.get(work.id) ?? 0, work => work.readers, recognitionScore))
}

/** How well a work suits a taste, and is liked by others. One reader's five stars don't make a classic. */
function scoreOf(work: Candidate, taste: Taste): number {
  const { rating, ratings, languages, hasOwnTitle, isWidelyRead } = work
  const ratingScore = neutralRating + ((rating ?? neutralRating) - neutralRating) * ratings / (ratings + 2)
  const fameScore = hasOwnTitle ? ownTitleBonus : Math.min(1, languages.length / languageCount)
  return taste.score(work) + ratingScore + fameScore + (isWidelyRead ? widelyReadBonus : 0)
}

/** So many of a list stand on the page. */
const tipsInView = 10

/**
 * Those with a cover first, among the works that stand on the page; further down all keep their place. Some may come
 * before all others, with or without a cover.
 */
export function coversFirst(works: readonly Candidate[], isFirst = (_: Candidate) => false): Candidate[] {
  const score = (work: Candidate) => 4 * languageScore(work) + 2 * Number(isFirst(work)) + coverScore(work)
  return [...works.slice(0, tipsInView).sort((a, b) => score(b) - score(a)), ...works.slice(tipsInView)]
}

export function limitPerAuthor(works: readonly Candidate[], maxPerAuthor: number): Candidate[] {
  const counts = new Map<Id, number>()
  return works.filter(({ authors }) => {
    if (authors.some(author => (counts.get(author) ?? 0) >= maxPerAuthor)) return false
    for (const author of authors) counts.set(author, (counts.get(author) ?? 0) + 1)
    return true
  })
}

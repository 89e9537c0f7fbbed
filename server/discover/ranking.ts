import type { Id } from '@contract/records'
import type { Candidate } from './pool'
import type { Taste } from './taste'

/** Highest first; the first figure that differs decides, and at last the id. */
export function byHighest(...figures: ((work: Candidate) => number)[]) {
  return (a: Candidate, b: Candidate) => {
    for (const figure of figures) if (figure(a) !== figure(b)) return figure(b) - figure(a)
    return a.id < b.id ? -1 : 1
  }
}

/** Works without an edition in the reader's language come after all others of a list. */
export const languageScore = (work: Candidate) => Number(work.fitsLanguage)
const hasCover = (work: Candidate) => Number(work.hasCover)
/** What everybody has heard of needs no cover to be recognised. */
export const recognitionScore = (work: Candidate) => work.isWidelyRead ? 2 : hasCover(work)

const unrated = 3
const allLanguages = 7
/** A book that is known by a title in the reader's language tells more than one that has come out in all others. */
const ownTitle = 1.5
const widelyRead = 0.5

/** What suits a taste best comes first. */
export function rank(works: readonly Candidate[], taste: Taste): Candidate[] {
  const scores = new Map(works.map(work => [work.id, scoreOf(work, taste)]))
  return works.toSorted(byHighest(
    languageScore, work => scores.get(work.id) ?? 0, work => work.readers, recognitionScore))
}

/** How well a work suits a taste, and is liked by others. One reader's five stars don't make a classic. */
function scoreOf(work: Candidate, taste: Taste): number {
  const { rating, ratings, languages, hasOwnTitle, isWidelyRead } = work
  const liked = unrated + ((rating ?? unrated) - unrated) * ratings / (ratings + 2)
  const known = hasOwnTitle ? ownTitle : Math.min(1, languages.length / allLanguages)
  return taste.score(work) + liked + known + (isWidelyRead ? widelyRead : 0)
}

/** So many of a list stand on the page. */
const shown = 10

/**
 * Those with a cover first, among the works that stand on the page; further down all keep their place. Some may come
 * before all others, with or without a cover.
 */
export function coversFirst(works: readonly Candidate[], isFirst = (_: Candidate) => false): Candidate[] {
  const place = (work: Candidate) => 4 * languageScore(work) + 2 * Number(isFirst(work)) + hasCover(work)
  return [...works.slice(0, shown).sort((a, b) => place(b) - place(a)), ...works.slice(shown)]
}

export function limitPerAuthor(works: readonly Candidate[], most: number): Candidate[] {
  const counts = new Map<Id, number>()
  return works.filter(({ authors }) => {
    if (authors.some(author => (counts.get(author) ?? 0) >= most)) return false
    for (const author of authors) counts.set(author, (counts.get(author) ?? 0) + 1)
    return true
  })
}

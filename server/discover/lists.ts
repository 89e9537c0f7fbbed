import type { Season } from '@contract/keys'
import type { Reason } from '@contract/records'
import type { FeedQuery } from '@contract/requests/discover'
import { fitsMood, fitsSeason, share } from './fitting'
import type { Candidate } from './pool'
import { byHighest, recognitionScore, limitPerAuthor, languageScore } from './ranking'
import type { Taste } from './taste'

const length = { forYou: 10, anAuthor: 2, fromShelf: 60, friends: 60, similar: 10, season: 12, rate: 10 }

export const filterByMood = (works: readonly Candidate[], { mood }: FeedQuery) =>
  works.filter(work => !mood || fitsMood(mood, work))

/** The works that can come to stand on the page, also when some fall away. `ranked` has the best first. */
export const possibleTips = (
  pool: readonly Candidate[], ranked: readonly Candidate[], taste: Taste, query: FeedQuery,
) => [
  ...suited(ranked, taste).slice(0, 5 * length.forYou),
  ...ranked.filter(taste.hasSimilar).slice(0, 100),
  ...seasonTips(ranked, query.season, taste).slice(0, 3 * length.season),
  ...lovedByAlike(filterByMood(pool, query)).slice(0, 3 * length.similar),
  ...pool.toSorted(byHighest(...mostRead)).slice(0, 3 * length.rate),
]

/** What stands in which block of the page. Only friends tell of the `later` volumes of a series. */
export function buildLists(
  pool: readonly Candidate[], ranked: readonly Candidate[], later: ReadonlySet<Candidate>,
  taste: Taste, query: FeedQuery,
) {
  const forYou = limitPerAuthor(suited(ranked, taste), length.anAuthor).slice(0, length.forYou)
  // The page shows these lists together: what stands at its top comes last further down.
  const isNew = (work: Candidate) => !forYou.includes(work)
  const others = pool.filter(work => !later.has(work))
  return {
    forYou,
    fromShelf: mixed(inFront(isNew, ranked.filter(taste.hasSimilar).slice(0, length.fromShelf))),
    season: mixed(seasonTips(inFront(isNew, ranked), query.season, taste)).slice(0, length.season),
    friends: filterByMood(pool, query).filter(({ friendAt }) => friendAt)
      .sort(byHighest(work => Number(work.hasEdition), ({ friendAt }) => Date.parse(friendAt ?? ''))).slice(0, length.friends),
    similar: lovedByAlike(filterByMood(others, query)).slice(0, length.similar),
    rate: others.toSorted(byHighest(...mostRead, work => Number(isNew(work)), recognitionScore)).slice(0, length.rate),
  }
}

/** What has a reason of the reader's own first. */
const suited = (ranked: readonly Candidate[], taste: Taste) => inFront(
  work => taste.hasSimilar(work) || !!similarReadersReason(work) || share(work.genres, taste.favourites), ranked)

const mostRead = [languageScore, ({ readers }: Candidate) => readers]

const lovedByAlike = (works: readonly Candidate[]) => works.filter(({ alike }) => alike && alike.readers > 1)
  .sort(byHighest(languageScore, ({ alike }) => alike?.rating ?? 0, ({ alike }) => alike?.readers ?? 0))

/** What names the season, then its genres; within the reader's own genres when there are any. */
function seasonTips(ranked: readonly Candidate[], season: Season, { preferredGenres }: Taste): Candidate[] {
  return inFront(work => work.seasons.includes(season), ranked.filter(work =>
    fitsSeason(work, season) && (!preferredGenres.length || share(work.genres, preferredGenres))))
}

/** Some before the others, but none in a foreign language; else they keep their order. */
function inFront(isFirst: (work: Candidate) => boolean, works: readonly Candidate[]): Candidate[] {
  const rank = new Map(works.map(work => [work, 2 * languageScore(work) + Number(isFirst(work))]))
  return works.toSorted((a, b) => (rank.get(b) ?? 0) - (rank.get(a) ?? 0))
}

/** Nobody's third work comes before the first two of everybody. */
function mixed(works: readonly Candidate[]): Candidate[] {
  const few = new Set(limitPerAuthor(works, length.anAuthor))
  return inFront(work => few.has(work), works)
}

/** Why a work is suggested: the first that is true. */
export const reasonFor = (work: Candidate, taste: Taste, season: Season): Reason | null =>
  taste.reason(work) ?? otherReason(work, taste, season)

function otherReason(work: Candidate, taste: Taste, season: Season): Reason | null {
  const liked = work.genres.filter(genre => taste.favourites.includes(genre))
  return similarReadersReason(work)
    ?? (liked.length ? { kind: 'genre', genres: liked } : null)
    // Classics are for the winter, but it is no reason to read Anne Frank.
    ?? (work.seasons.includes(season) ? { kind: 'season' } : null)
}

export const similarReadersReason = ({ alike }: Candidate): Reason | null =>
  alike && { kind: 'readers_like_you', rating: alike.rating }

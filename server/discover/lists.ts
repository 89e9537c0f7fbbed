import type { Season } from '@contract/keys'
import type { Reason } from '@contract/records'
import type { FeedQuery } from '@contract/requests/discover'
import { fitsMood, fitsSeason, overlaps } from './moodsAndSeasons'
import type { Candidate } from './pool'
import { byHighestScore, recognitionScore, limitPerAuthor, languageScore } from './ranking'
import type { Taste } from './taste'

const maxTips = { forYou: 10, perAuthor: 2, fromShelf: 60, friends: 60, similar: 10, season: 12, rate: 10 }

export const filterByMood = (works: readonly Candidate[], { mood }: FeedQuery) =>
  works.filter(work => !mood || fitsMood(mood, work))

/** The works that can come to stand on the page, also when some fall away. `ranked` has the best first. */
export const possibleTips = (
  pool: readonly Candidate[], ranked: readonly Candidate[], taste: Taste, query: FeedQuery,
) => [
  ...putPersonalTipsFirst(ranked, taste).slice(0, 5 * maxTips.forYou),
  ...ranked.filter(taste.hasSimilar).slice(0, 100),
  ...seasonTips(ranked, query.season, taste).slice(0, 3 * maxTips.season),
  ...lovedBySimilarReaders(filterByMood(pool, query)).slice(0, 3 * maxTips.similar),
  ...pool.toSorted(byHighestScore(...popularityScores)).slice(0, 3 * maxTips.rate),
]

/** What stands in which block of the page. Only friends tell of the `later` volumes of a series. */
export function buildLists(
  pool: readonly Candidate[], ranked: readonly Candidate[], laterVolumes: ReadonlySet<Candidate>,
  taste: Taste, query: FeedQuery,
) {
  const forYou = limitPerAuthor(putPersonalTipsFirst(ranked, taste), maxTips.perAuthor).slice(0, maxTips.forYou)
  // The page shows these lists together: what stands at its top comes last further down.
  const isNotAtTop = (work: Candidate) => !forYou.includes(work)
  const startable = pool.filter(work => !laterVolumes.has(work))
  return {
    forYou,
    fromShelf: spreadAuthors(moveToFront(isNotAtTop, ranked.filter(taste.hasSimilar).slice(0, maxTips.fromShelf))),
    season: spreadAuthors(seasonTips(moveToFront(isNotAtTop, ranked), query.season, taste)).slice(0, maxTips.season),
    friends: filterByMood(pool, query).filter(({ friendActiveAt }) => friendActiveAt)
      .sort(byHighestScore(work => Number(work.hasEdition), ({ friendActiveAt }) => Date.parse(friendActiveAt ?? '')))
      .slice(0, maxTips.friends),
    similar: lovedBySimilarReaders(filterByMood(startable, query)).slice(0, maxTips.similar),
    rate: startable.toSorted(byHighestScore(...popularityScores, work => Number(isNotAtTop(work)), recognitionScore))
      .slice(0, maxTips.rate),
  }
}

/** What has a reason of the reader's own first. */
function putPersonalTipsFirst(ranked: readonly Candidate[], taste: Taste): Candidate[] {
  const hasPersonalReason = (work: Candidate) =>
    taste.hasSimilar(work) || !!similarReadersReason(work) || overlaps(work.genres, taste.favourites)
  return moveToFront(hasPersonalReason, ranked)
}

const popularityScores = [languageScore, ({ readers }: Candidate) => readers]

const lovedBySimilarReaders = (works: readonly Candidate[]) => works
  .filter(({ similarReaders }) => similarReaders && similarReaders.readers > 1)
  .sort(byHighestScore(
    languageScore,
    ({ similarReaders }) => similarReaders?.rating ?? 0,
    ({ similarReaders }) => similarReaders?.readers ?? 0,
  ))

/** What names the season, then its genres; within the reader's own genres when there are any. */
function seasonTips(ranked: readonly Candidate[], season: Season, { preferredGenres }: Taste): Candidate[] {
  const hasPreferredGenre = (work: Candidate) => !preferredGenres.length || overlaps(work.genres, preferredGenres)
  const fitting = ranked.filter(work => fitsSeason(work, season) && hasPreferredGenre(work))
  return moveToFront(work => work.seasons.includes(season), fitting)
}

/** Some before the others, but none in a foreign language; else they keep their order. */
function moveToFront(isFirst: (work: Candidate) => boolean, works: readonly Candidate[]): Candidate[] {
  const scores = new Map(works.map(work => [work, 2 * languageScore(work) + Number(isFirst(work))]))
  return works.toSorted((a, b) => (scores.get(b) ?? 0) - (scores.get(a) ?? 0))
}

/** Nobody's third work comes before the first two of everybody. */
function spreadAuthors(works: readonly Candidate[]): Candidate[] {
  const firstOfEachAuthor = new Set(limitPerAuthor(works, maxTips.perAuthor))
  return moveToFront(work => firstOfEachAuthor.has(work), works)
}

/** Why a work is suggested: the first that is true. */
export const reasonFor = (work: Candidate, taste: Taste, season: Season): Reason | null =>
  taste.findReason(work) ?? otherReason(work, taste, season)

function otherReason(work: Candidate, taste: Taste, season: Season): Reason | null {
  const fromSimilarReaders = similarReadersReason(work)
  if (fromSimilarReaders) return fromSimilarReaders
  const favouriteGenres = work.genres.filter(genre => taste.favourites.includes(genre))
  if (favouriteGenres.length) return { kind: 'genre', genres: favouriteGenres }
  // Classics are for the winter, but it is no reason to read Anne Frank.
  return work.seasons.includes(season) ? { kind: 'season' } : null
}

export const similarReadersReason = ({ similarReaders }: Candidate): Reason | null =>
  similarReaders && { kind: 'readers_like_you', rating: similarReaders.rating }

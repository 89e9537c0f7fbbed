import type { Season } from '@contract/keys'
import type { Reason } from '@contract/records'
import type { FeedQuery } from '@contract/requests/discover'
import { fitsMood, fitsSeason, overlaps } from './moodsAndSeasons'
import type { Candidate } from './pool'
import { byHighestScore, recognitionScore, limitPerAuthor, languageScore } from './ranking'
import type { Taste } from './taste'

const maxTipsPerAuthor = 2
const maxTips = { forYou: 10, fromShelf: 60, friends: 60, similar: 10, season: 12, rate: 10 }
const maxPossibleTips = { forYou: 50, fromShelf: 100, season: 36, similar: 30, rate: 30 }

export const filterByMood = (works: readonly Candidate[], { mood }: FeedQuery) =>
  works.filter(work => !mood || fitsMood(mood, work))

/** The works that may appear on the page, with spares in case some are dropped. `rankedWorks` starts with the best. */
export const possibleTips = (
  pool: readonly Candidate[], rankedWorks: readonly Candidate[], taste: Taste, query: FeedQuery,
) => [
  ...putPersonalTipsFirst(rankedWorks, taste).slice(0, maxPossibleTips.forYou),
  ...rankedWorks.filter(taste.hasSimilar).slice(0, maxPossibleTips.fromShelf),
  ...seasonTips(rankedWorks, query.season, taste).slice(0, maxPossibleTips.season),
  ...likedBySeveralSimilarReaders(filterByMood(pool, query)).slice(0, maxPossibleTips.similar),
  ...pool.toSorted(byHighestScore(...popularityScores)).slice(0, maxPossibleTips.rate),
]

/** Builds the lists of the page. Only the list of friends includes later volumes of a series. */
export function buildLists(
  pool: readonly Candidate[], rankedWorks: readonly Candidate[], laterVolumes: ReadonlySet<Candidate>,
  taste: Taste, query: FeedQuery,
) {
  const forYou = limitPerAuthor(putPersonalTipsFirst(rankedWorks, taste), maxTipsPerAuthor).slice(0, maxTips.forYou)
  // The page shows all lists together, so works in its top list come last in the others.
  const isNotInForYou = (work: Candidate) => !forYou.includes(work)
  const notInForYouFirst = (works: readonly Candidate[]) => moveToFront(isNotInForYou, works)
  const mostPopularFirst = byHighestScore(...popularityScores, work => Number(isNotInForYou(work)), recognitionScore)
  const similarToOwnBooks = rankedWorks.filter(taste.hasSimilar).slice(0, maxTips.fromShelf)
  const fittingSeason = seasonTips(notInForYouFirst(rankedWorks), query.season, taste)
  const knownToFriends = filterByMood(pool, query).filter(({ friendActiveAt }) => friendActiveAt)
  const withoutLaterVolumes = pool.filter(work => !laterVolumes.has(work))
  return {
    forYou,
    fromShelf: spreadAuthors(notInForYouFirst(similarToOwnBooks)),
    season: spreadAuthors(fittingSeason).slice(0, maxTips.season),
    friends: knownToFriends.sort(latestFriendActivityFirst).slice(0, maxTips.friends),
    similar: likedBySeveralSimilarReaders(filterByMood(withoutLaterVolumes, query)).slice(0, maxTips.similar),
    rate: withoutLaterVolumes.toSorted(mostPopularFirst).slice(0, maxTips.rate),
  }
}

/** Puts works first that match the reader's own books or genres, or that similar readers like. */
function putPersonalTipsFirst(rankedWorks: readonly Candidate[], taste: Taste): Candidate[] {
  const hasPersonalReason = (work: Candidate) =>
    taste.hasSimilar(work) || !!similarReadersReason(work) || overlaps(work.genres, taste.favourites)
  return moveToFront(hasPersonalReason, rankedWorks)
}

const latestFriendActivityFirst = byHighestScore(
  ({ hasEdition }) => Number(hasEdition), ({ friendActiveAt }) => Date.parse(friendActiveAt ?? ''))

const popularityScores = [languageScore, ({ readers }: Candidate) => readers]

const likedBySeveralSimilarReaders = (works: readonly Candidate[]) => works
  .filter(({ similarReaders }) => similarReaders && similarReaders.readers > 1)
  .sort(byHighestScore(
    languageScore,
    ({ similarReaders }) => similarReaders?.rating ?? 0,
    ({ similarReaders }) => similarReaders?.readers ?? 0,
  ))

/** Works that mention the season, then works of its genres. If the reader prefers some genres, only those count. */
function seasonTips(rankedWorks: readonly Candidate[], season: Season, { preferredGenres }: Taste): Candidate[] {
  const hasPreferredGenre = (work: Candidate) => !preferredGenres.length || overlaps(work.genres, preferredGenres)
  const fitting = rankedWorks.filter(work => fitsSeason(work, season) && hasPreferredGenre(work))
  return moveToFront(work => work.seasons.includes(season), fitting)
}

/** Moves some works to the front, but never one in a foreign language before one that the reader can read. */
function moveToFront(isFirst: (work: Candidate) => boolean, works: readonly Candidate[]): Candidate[] {
  const firstWorks = new Set(works.filter(isFirst))
  const reordered = [...firstWorks, ...works.filter(work => !firstWorks.has(work))]
  return [...reordered.filter(work => work.fitsLanguage), ...reordered.filter(work => !work.fitsLanguage)]
}

/** Moves each author's third and later works behind the first two of all authors. */
function spreadAuthors(works: readonly Candidate[]): Candidate[] {
  const firstOfEachAuthor = new Set(limitPerAuthor(works, maxTipsPerAuthor))
  return moveToFront(work => firstOfEachAuthor.has(work), works)
}

/** The most important reason to suggest a work. */
export function reasonFor(work: Candidate, taste: Taste, season: Season): Reason | null {
  const fromBooksOrReaders = taste.findReason(work) ?? similarReadersReason(work)
  if (fromBooksOrReaders) return fromBooksOrReaders
  const favouriteGenres = work.genres.filter(genre => taste.favourites.includes(genre))
  if (favouriteGenres.length) return { kind: 'genre', genres: favouriteGenres }
  // The genre alone is no reason: classics suit the winter, but the season is no reason to read Anne Frank.
  return work.seasons.includes(season) ? { kind: 'season' } : null
}

export const similarReadersReason = ({ similarReaders }: Candidate): Reason | null =>
  similarReaders && { kind: 'readers_like_you', rating: similarReaders.rating }

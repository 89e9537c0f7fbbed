import type { Season } from '@contract/keys'
import type { Reason } from '@contract/records'
import type { FeedQuery } from '@contract/requests/discover'
import { fitsMood, fitsSeason, share } from './fitting'
import type { Candidate } from './pool'
import { by, catchesTheEye, fewAnAuthor, fitsLanguage } from './ranking'
import type { Taste } from './taste'

const length = { forYou: 10, anAuthor: 2, fromShelf: 60, friends: 60, similar: 10, season: 12, rate: 10 }

export const inMood = (works: readonly Candidate[], { mood }: FeedQuery) =>
  works.filter(work => !mood || fitsMood(mood, work))

/** The works that can come to stand on the page, also when some fall away. `ranked` has the best first. */
export const inSight = (pool: readonly Candidate[], ranked: readonly Candidate[], taste: Taste, query: FeedQuery) => [
  ...suited(ranked, taste).slice(0, 5 * length.forYou),
  ...ranked.filter(taste.hasLike).slice(0, 100),
  ...seasonTips(ranked, query.season, taste).slice(0, 3 * length.season),
  ...lovedByAlike(inMood(pool, query)).slice(0, 3 * length.similar),
  ...pool.toSorted(by(...mostRead)).slice(0, 3 * length.rate),
]

/** What stands in which block of the page. Only friends tell of the `later` volumes of a series. */
export function arrange(
  pool: readonly Candidate[], ranked: readonly Candidate[], later: ReadonlySet<Candidate>,
  taste: Taste, query: FeedQuery,
) {
  const forYou = fewAnAuthor(suited(ranked, taste), length.anAuthor).slice(0, length.forYou)
  // The page shows these lists together: what stands at its top comes last further down.
  const isNew = (work: Candidate) => !forYou.includes(work)
  const others = pool.filter(work => !later.has(work))
  return {
    forYou,
    fromShelf: mixed(inFront(isNew, ranked.filter(taste.hasLike).slice(0, length.fromShelf))),
    season: mixed(seasonTips(inFront(isNew, ranked), query.season, taste)).slice(0, length.season),
    friends: inMood(pool, query).filter(({ friendAt }) => friendAt)
      .sort(by(work => Number(work.hasEdition), ({ friendAt }) => Date.parse(friendAt ?? ''))).slice(0, length.friends),
    similar: lovedByAlike(inMood(others, query)).slice(0, length.similar),
    rate: others.toSorted(by(...mostRead, work => Number(isNew(work)), catchesTheEye)).slice(0, length.rate),
  }
}

/** What has a reason of the reader's own first. */
const suited = (ranked: readonly Candidate[], taste: Taste) => inFront(
  work => taste.hasLike(work) || !!byAlike(work) || share(work.genres, taste.favourites), ranked)

const mostRead = [fitsLanguage, ({ readers }: Candidate) => readers]

const lovedByAlike = (works: readonly Candidate[]) => works.filter(({ alike }) => alike && alike.readers > 1)
  .sort(by(fitsLanguage, ({ alike }) => alike?.rating ?? 0, ({ alike }) => alike?.readers ?? 0))

/** What names the season, then its genres; within the reader's own genres when there are any. */
function seasonTips(ranked: readonly Candidate[], season: Season, { ownGenres }: Taste): Candidate[] {
  return inFront(work => work.seasons.includes(season), ranked.filter(work =>
    fitsSeason(work, season) && (!ownGenres.length || share(work.genres, ownGenres))))
}

/** Some before the others, but none in a foreign language; else they keep their order. */
function inFront(isFirst: (work: Candidate) => boolean, works: readonly Candidate[]): Candidate[] {
  const rank = new Map(works.map(work => [work, 2 * fitsLanguage(work) + Number(isFirst(work))]))
  return works.toSorted((a, b) => (rank.get(b) ?? 0) - (rank.get(a) ?? 0))
}

/** Nobody's third work comes before the first two of everybody. */
function mixed(works: readonly Candidate[]): Candidate[] {
  const few = new Set(fewAnAuthor(works, length.anAuthor))
  return inFront(work => few.has(work), works)
}

/** Why a work is suggested: the first that is true. */
export const reasonFor = (work: Candidate, taste: Taste, season: Season): Reason | null =>
  taste.reason(work) ?? otherReason(work, taste, season)

function otherReason(work: Candidate, taste: Taste, season: Season): Reason | null {
  const liked = work.genres.filter(genre => taste.favourites.includes(genre))
  return byAlike(work)
    ?? (liked.length ? { kind: 'genre', genres: liked } : null)
    // Classics are for the winter, but it is no reason to read Anne Frank.
    ?? (work.seasons.includes(season) ? { kind: 'season' } : null)
}

export const byAlike = ({ alike }: Candidate): Reason | null =>
  alike && { kind: 'readers_like_you', rating: alike.rating }

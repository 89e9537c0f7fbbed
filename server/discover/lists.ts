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
export const inSight = (ranked: readonly Candidate[], taste: Taste, { season }: FeedQuery) =>
  [...ranked.slice(0, 100), ...seasonTips(ranked, season, taste).slice(0, 3 * length.season)]

/** What stands in which block of the page. */
export function arrange(pool: readonly Candidate[], ranked: readonly Candidate[], taste: Taste, query: FeedQuery) {
  const isPersonal = (work: Candidate) => taste.hasLike(work) || !!byAlike(work) || share(work.genres, taste.favourites)
  const fitting = inMood(pool, query)
  const forYou = fewAnAuthor(inFront(isPersonal, ranked), length.anAuthor).slice(0, length.forYou)
  // The page shows these lists together: what stands at its top comes last further down.
  const isNew = (work: Candidate) => !forYou.includes(work)
  return {
    forYou,
    fromShelf: mixed(inFront(isNew, ranked.filter(taste.hasLike).slice(0, length.fromShelf))),
    season: mixed(seasonTips(inFront(isNew, ranked), query.season, taste)).slice(0, length.season),
    friends: fitting.filter(({ friendAt }) => friendAt)
      .sort(by(fitsLanguage, ({ friendAt }) => Date.parse(friendAt ?? ''))).slice(0, length.friends),
    similar: fitting.filter(({ alike }) => alike && alike.readers > 1)
      .sort(by(fitsLanguage, ({ alike }) => alike?.rating ?? 0, ({ alike }) => alike?.readers ?? 0))
      .slice(0, length.similar),
    rate: pool.toSorted(by(fitsLanguage, ({ readers }) => readers, work => Number(isNew(work)), catchesTheEye))
      .slice(0, length.rate),
  }
}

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
    ?? (fitsSeason(work, season) ? { kind: 'season' } : null)
}

export const byAlike = ({ alike }: Candidate): Reason | null =>
  alike && { kind: 'readers_like_you', rating: alike.rating }

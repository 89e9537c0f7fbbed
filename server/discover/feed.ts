/*
 * Turns a reader's profile and friends into a pool of candidate works, ranks those that fit the
 * chosen mood, sorts them into lists and only at the end turns the works into tips. The lists hold
 * the same Candidate objects throughout, because later volumes are found in a Set by identity, so
 * a step that copies works would let them through.
 */
import type { Season } from '@contract/keys'
import type { DiscoverPage, Id, Reason } from '@contract/records'
import type { FeedQuery } from '@contract/requests/discover'
import type { Db } from '../db'
import { buildBestsellerLists, loadBestsellerRanking } from './bestsellers'
import { loadFriends } from './friends'
import { buildLists, similarReadersReason, filterByMood, possibleTips, reasonFor } from './lists'
import { gatherPool, type Candidate } from './pool'
import { coversFirst, rankByTaste } from './ranking'
import { loadReaderProfile, type ReaderProfile } from './readerProfile'
import { findLaterVolumes } from './series'
import { loadTipBuilder, type TipBuilder } from './tips'

/** The page shows what similar readers like only if there are at least this many of them. */
const minSimilarReaders = 3

export async function loadDiscoverPage(db: Db, reader: Id, query: FeedQuery): Promise<DiscoverPage> {
  const profile = await loadReaderProfile(db, reader)
  const { taste, isNewReader, similarReaderIds, tbrCount } = profile
  const friends = await loadFriends(db, reader)
  const pool = await gatherPool(db, reader, taste, { ...query, isNewReader, similarReaderIds, friends })
  // Only the ranked works are narrowed by mood here. The pool stays whole, since buildLists
  // applies the mood itself to the friends and similar lists and leaves it out for rate.
  const ranked = rankByTaste(filterByMood(pool, query), taste)
  // Checks a bounded selection, at most 50 + 100 + 36 + 30 + 30 = 246 entries, instead of the
  // whole pool. Longer lists on the page need more spares in possibleTips as well.
  const laterVolumes = await findLaterVolumes(db, reader, possibleTips(pool, ranked, taste, query))
  const lists = buildLists(pool, ranked.filter(work => !laterVolumes.has(work)), laterVolumes, taste, query)

  const bestsellers = await loadBestsellerRanking(db, reader, query.lang, taste.shelfGenres)
  // The works to rate are shown as plain books, so their ids go to the tip builder separately from
  // those that show friends.
  const { rate: worksToRate, ...listsShowingFriends } = lists
  const worksShowingFriends = [...Object.values(listsShowingFriends).flat(), ...bestsellers?.works ?? []]
  const buildTip = await loadTipBuilder(
    db, reader, friends, worksShowingFriends.map(({ id }) => id), worksToRate.map(({ id }) => id))
  return {
    ...buildTipLists(lists, profile, query.season, buildTip),
    bestsellers: bestsellers && buildBestsellerLists(bestsellers, buildTip),
    newReader: isNewReader,
    genres: [...taste.favourites],
    hasFriends: friends.size > 0,
    tbrCount,
  }
}

const noReason = () => null

function buildTipLists(
  lists: ReturnType<typeof buildLists>, { taste, isNewReader, similarReaderIds }: ReaderProfile, season: Season,
  buildTip: TipBuilder,
) {
  const mostImportantReason = (work: Candidate) => reasonFor(work, taste, season)
  // A work for which the builder returns nothing is left out, so a list can end up shorter than
  // buildLists made it.
  const buildTips = (works: readonly Candidate[], findReason: (work: Candidate) => Reason | null) =>
    works.flatMap(work => buildTip(work.id, findReason(work)) ?? [])
  const mentionsSeason = (work: Candidate) => work.seasons.includes(season)
  const coversFirstIfNewReader = (works: readonly Candidate[], isFirst?: (work: Candidate) => boolean) =>
    isNewReader ? coversFirst(works, isFirst) : works

  // With 2 similar readers the similar list is null, whatever it holds; with 3 it is an object,
  // even if no tips remain.
  return {
    forYou: buildTips(coversFirstIfNewReader(lists.forYou), taste.isUnknown ? noReason : mostImportantReason),
    fromShelf: buildTips(coversFirstIfNewReader(lists.fromShelf), mostImportantReason),
    friends: buildTips(lists.friends, mostImportantReason),
    similar: similarReaderIds.length >= minSimilarReaders
      ? { readers: similarReaderIds.length, tips: buildTips(lists.similar, similarReadersReason) }
      : null,
    season: { tips: buildTips(coversFirstIfNewReader(lists.season, mentionsSeason), () => ({ kind: 'season' })) },
    rate: buildTips(lists.rate, noReason).map(({ book }) => book),
  }
}

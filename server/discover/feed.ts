import type { DiscoverPage, Id, Reason } from '@contract/records'
import type { FeedQuery } from '@contract/requests/discover'
import type { Db } from '../db'
import { buildBestsellerLists, loadRankedWorks } from './bestsellers'
import { loadFriends } from './friends'
import { buildLists, similarReadersReason, filterByMood, possibleTips, reasonFor } from './lists'
import { gatherPool, type Candidate } from './pool'
import { coversFirst, rankByTaste } from './ranking'
import { loadReaderProfile } from './readerProfile'
import { findLaterVolumes } from './series'
import type { Taste } from './taste'
import { loadTipBuilder } from './tips'

/** The page shows tips of similar readers only if there are at least this many. */
const minSimilarReaders = 3

export async function loadDiscoverPage(db: Db, reader: Id, query: FeedQuery): Promise<DiscoverPage> {
  const profile = await loadReaderProfile(db, reader)
  const { taste, isNew: newReader, readersAlike: similarReaderIds } = profile
  const friends = await loadFriends(db, reader)
  const pool = await gatherPool(db, reader, taste, { ...query, newReader, similarReaderIds, friends })
  const { rate: worksToRate, ...lists } = await chooseWorks(db, reader, pool, taste, query)

  const bestsellers = await loadRankedWorks(db, reader, query.lang, taste.shelfGenres)
  const worksWithFriendEntries = [...Object.values(lists).flat(), ...bestsellers?.works ?? []]
  const buildTip = await loadTipBuilder(
    db, reader, friends, worksWithFriendEntries.map(({ id }) => id), worksToRate.map(({ id }) => id))
  const anyReason = (work: Candidate) => reasonFor(work, taste, query.season)
  const buildTips = (works: readonly Candidate[], findReason: (work: Candidate) => Reason | null = anyReason) =>
    works.flatMap(work => buildTip(work.id, findReason(work)) ?? [])
  const mentionsSeason = (work: Candidate) => work.seasons.includes(query.season)
  const orderForReader = newReader ? coversFirst : (works: readonly Candidate[]) => works

  return {
    forYou: buildTips(orderForReader(lists.forYou), taste.isUnknown ? () => null : anyReason),
    fromShelf: buildTips(orderForReader(lists.fromShelf)),
    friends: buildTips(lists.friends),
    similar: similarReaderIds.length >= minSimilarReaders
      ? { readers: similarReaderIds.length, tips: buildTips(lists.similar, similarReadersReason) }
      : null,
    season: { tips: buildTips(orderForReader(lists.season, mentionsSeason), () => ({ kind: 'season' })) },
    bestsellers: bestsellers && buildBestsellerLists(bestsellers, buildTip),
    rate: buildTips(worksToRate).map(({ book }) => book),
    newReader,
    genres: [...taste.favourites],
    hasFriends: friends.size > 0,
    tbrCount: profile.pile,
  }
}

async function chooseWorks(db: Db, reader: Id, pool: readonly Candidate[], taste: Taste, query: FeedQuery) {
  const ranked = rankByTaste(filterByMood(pool, query), taste)
  const laterVolumes = await findLaterVolumes(db, reader, possibleTips(pool, ranked, taste, query))
  return buildLists(pool, ranked.filter(work => !laterVolumes.has(work)), laterVolumes, taste, query)
}

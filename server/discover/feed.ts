import type { DiscoverPage, Id, Reason } from '@contract/records'
import type { FeedQuery } from '@contract/requests/discover'
import type { Db } from '../db'
import { bestsellerLists, loadRankedWorks } from './bestsellers'
import { friendsOf } from './friends'
import { buildLists, similarReadersReason, filterByMood, possibleTips, reasonFor } from './lists'
import { gatherPool, type Candidate } from './pool'
import { coversFirst, rank } from './ranking'
import { loadReaderProfile } from './readerProfile'
import { laterVolumes } from './series'
import { loadTipBuilder } from './tips'

/** Fewer readers alike get no block of their own. */
const fewestAlike = 3

export async function discover(db: Db, reader: Id, query: FeedQuery): Promise<DiscoverPage> {
  const { taste, pile, isNew: newReader, readersAlike } = await loadReaderProfile(db, reader)
  const friends = await friendsOf(db, reader)
  const pool = await gatherPool(db, reader, taste, { ...query, newReader, readersAlike, friends })
  const suited = rank(filterByMood(pool, query), taste)
  const later = await laterVolumes(db, reader, possibleTips(pool, suited, taste, query))
  const { rate, ...lists } = buildLists(pool, suited.filter(work => !later.has(work)), later, taste, query)

  const bestsellers = await loadRankedWorks(db, reader, query.lang, taste.shelfGenres)
  const shown = [...Object.values(lists).flat(), ...bestsellers?.works ?? []]
  const tipOf = await loadTipBuilder(db, reader, friends, shown.map(({ id }) => id), rate.map(({ id }) => id))
  const anyReason = (work: Candidate) => reasonFor(work, taste, query.season)
  const tips = (works: readonly Candidate[], reason: (work: Candidate) => Reason | null = anyReason) =>
    works.flatMap(work => tipOf(work.id, reason(work)) ?? [])
  const namesSeason = (work: Candidate) => work.seasons.includes(query.season)
  const inviting = newReader ? coversFirst : (works: readonly Candidate[]) => works

  return {
    forYou: tips(inviting(lists.forYou), taste.isUnknown ? () => null : anyReason),
    fromShelf: tips(inviting(lists.fromShelf)),
    friends: tips(lists.friends),
    similar: readersAlike.length >= fewestAlike
      ? { readers: readersAlike.length, tips: tips(lists.similar, similarReadersReason) }
      : null,
    season: { tips: tips(inviting(lists.season, namesSeason), () => ({ kind: 'season' })) },
    bestsellers: bestsellers && bestsellerLists(bestsellers, tipOf),
    rate: tips(rate).map(({ book }) => book),
    newReader,
    genres: [...taste.favourites],
    hasFriends: friends.size > 0,
    tbrCount: pile,
  }
}

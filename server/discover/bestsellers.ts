import { lt, sql } from 'drizzle-orm'
import { addDays } from '@contract/days'
import type { Genre, Locale } from '@contract/keys'
import type { BestsellerLists, BestsellerTip, Day, Id } from '@contract/records'
import { utcDay } from '../clock'
import { firstRow, sqlArray, rows, type Db } from '../db'
import { bestsellers } from '../db/schema'
import { mainGenre } from '../records/bookRecords'
import type { Services } from '../services'
import { shownToOthers } from '../visibility'
import { loadFriends } from './friends'
import { loadTaste } from './readerProfile'
import { loadTipBuilder, type TipBuilder } from './tips'

const [maxBooksPerList, minBooksPerList, maxLists] = [10, 4, 6]
/** How long an addition to a TBR shelf counts, and how far back lists are compared to mark new entries, in days. */
const [demandDays, rankHistoryDays] = [90, 7]

/** Ranks the works that most readers have lately added to their TBR shelf, once a day. */
export async function rankBestsellers({ db }: Pick<Services, 'db'>) {
  const today = utcDay()
  const addedToTbr = sql`
    select work_id, count(distinct user_id) as readers from user_books
    where tbr_on > ${addDays(today, -demandDays)} and ${shownToOthers(sql`level`)}
      and user_id not in (select id from users where erasure_at is not null)
    group by work_id`
  const ranked = sql`
    select genre, work_id, row_number() over (partition by genre order by readers desc, work_id) as rank
    from (${addedToTbr}) added_to_tbr join works on works.id = work_id
      cross join lateral (select null as genre union all select ${mainGenre}) lists
    where genre is distinct from 'other'`
  const hasEnoughBooks = sql`exists (
    select from ranked others where others.genre is not distinct from ranked.genre and others.rank = ${minBooksPerList})`
  await db.transaction(async tx => {
    await tx.delete(bestsellers).where(lt(bestsellers.day, addDays(today, -rankHistoryDays)))
    const isAlreadyRanked = await tx.$count(bestsellers, sql`bestsellers.day = ${today}`) > 0
    if (isAlreadyRanked) return
    await tx.execute(sql`
      with ranked as (${ranked})
      insert into bestsellers (day, genre, rank, work_id)
      select ${today}::date, genre, rank, work_id from ranked where rank <= ${maxBooksPerList} and ${hasEnoughBooks}`)
  })
}

interface RankedWork extends Pick<BestsellerTip, 'new' | 'genre' | 'myRating'> {
  id: Id
  /** The genre of the list that ranks the work. The general list has none. */
  list: Genre | null
}

export interface RankedWorks extends Pick<BestsellerLists, 'updatedOn'> {
  genres: (Genre | null)[]
  works: RankedWork[]
}

/** Loads the lists of the liked genres, or the general list if none of them exists. Null if there is no list at all. */
export async function loadRankedWorks(
  db: Db, reader: Id, lang: Locale, liked: readonly Genre[],
): Promise<RankedWorks | null> {
  const latestLists = await firstRow<{ day: Day, genres: (Genre | null)[] }>(db, sql`
    select day::text as day, array_agg(distinct genre) as genres from bestsellers
    group by bestsellers.day order by bestsellers.day desc limit 1`)
  if (!latestLists) return null
  const hasList = (genre: Genre | null) => latestLists.genres.includes(genre)
  const likedWithList = liked.filter(hasList).slice(0, maxLists)
  const genres = likedWithList.length ? likedWithList : [null].filter(hasList)
  if (!genres.length) return null
  const { day } = latestLists
  return { works: await loadWorksOfLists(db, reader, lang, day, genres), genres, updatedOn: day }
}

function loadWorksOfLists(
  db: Db, reader: Id, lang: Locale, day: Day, genres: (Genre | null)[],
): Promise<RankedWork[]> {
  const earlierRanks = sql`select from bestsellers earlier where earlier.day = ${addDays(day, -rankHistoryDays)}`
  const isNewEntry = sql`exists (${earlierRanks}) and not exists (
    ${earlierRanks} and earlier.genre is not distinct from bestsellers.genre and earlier.work_id = works.id)`
  const isReadable = sql`(works.languages = '{}' or ${lang} = any(works.languages))
    and (works.titles = '{}' or jsonb_exists_any(works.titles, array[${lang}, 'en']))`
  return rows<RankedWork>(db, sql`
    select works.id as id, bestsellers.genre as list, nullif(${mainGenre}, 'other') as genre,
      (select rating from work_ratings where work_id = works.id and user_id = ${reader}) as "myRating",
      ${isNewEntry} as new
    from bestsellers join works on works.id = bestsellers.work_id
    where bestsellers.day = ${day}
      and coalesce(bestsellers.genre, '') = any(${sqlArray(genres.map(genre => genre ?? ''), 'text')})
    order by ${isReadable} desc, rank`)
}

export function buildBestsellerLists({ works, genres, updatedOn }: RankedWorks, buildTip: TipBuilder): BestsellerLists {
  const buildEntry = ({ id, list: _, ...facts }: RankedWork) => {
    const tip = buildTip(id, null)
    return tip ? [{ ...tip, ...facts, myStatus: tip.book.myStatus, myUserBookId: tip.book.myUserBookId }] : []
  }
  const lists = genres.map(genre => {
    const entries = works.filter(work => work.list === genre).flatMap(buildEntry)
    return { genre, books: entries.map((entry, index) => ({ ...entry, rank: index + 1 })) }
  })
  return { lists, updatedOn }
}

export async function loadBestsellers(db: Db, reader: Id, lang: Locale): Promise<BestsellerLists> {
  const { shelfGenres } = await loadTaste(db, reader)
  const ranked = await loadRankedWorks(db, reader, lang, shelfGenres)
  if (!ranked) return { lists: [], updatedOn: utcDay() }
  const friends = await loadFriends(db, reader)
  return buildBestsellerLists(ranked, await loadTipBuilder(db, reader, friends, ranked.works.map(({ id }) => id)))
}

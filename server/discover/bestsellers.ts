import { lt, sql, type SQL } from 'drizzle-orm'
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
  await db.transaction(async tx => {
    await tx.delete(bestsellers).where(lt(bestsellers.day, addDays(today, -rankHistoryDays)))
    const isAlreadyRanked = await tx.$count(bestsellers, sql`bestsellers.day = ${today}`) > 0
    if (isAlreadyRanked) return
    await tx.execute(sql`
      with ranked as (${worksRankedByDemand(today)}),
        long_enough_lists as (select genre from ranked where rank = ${minBooksPerList})
      insert into bestsellers (day, genre, rank, work_id)
      select ${today}::date, genre, rank, work_id from ranked
      where rank <= ${maxBooksPerList}
        and exists (select from long_enough_lists where long_enough_lists.genre is not distinct from ranked.genre)`)
  })
}

/** Ranks each work twice: in the general list, which has no genre, and in the list of its main genre. */
function worksRankedByDemand(today: Day): SQL {
  const addedToTbr = sql`
    select work_id, count(distinct user_id) as readers from user_books
    where tbr_on > ${addDays(today, -demandDays)} and ${shownToOthers(sql`level`)}
      and user_id not in (select id from users where erasure_at is not null)
    group by work_id`
  return sql`
    select genre, work_id, row_number() over (partition by genre order by readers desc, work_id) as rank
    from (${addedToTbr}) added_to_tbr join works on works.id = work_id
      cross join lateral (select null as genre union all select ${mainGenre}) lists
    where genre is distinct from 'other'`
}

interface RankedWork extends Pick<BestsellerTip, 'new' | 'genre' | 'myRating'> {
  id: Id
  /** The genre of the list that ranks the work. The general list has none. */
  listGenre: Genre | null
}

export interface BestsellerRanking extends Pick<BestsellerLists, 'updatedOn'> {
  genres: (Genre | null)[]
  works: RankedWork[]
}

/** Loads the lists of the liked genres, or the general list if none of them exists. Null if there is no list at all. */
export async function loadBestsellerRanking(db: Db, reader: Id, lang: Locale, likedGenres: readonly Genre[]) {
  const latestLists = await firstRow<{ day: Day, genres: (Genre | null)[] }>(db, sql`
    select day::text as day, array_agg(distinct genre) as genres from bestsellers
    group by bestsellers.day order by bestsellers.day desc limit 1`)
  if (!latestLists) return null
  const hasList = (genre: Genre | null) => latestLists.genres.includes(genre)
  const likedGenresWithList = likedGenres.filter(hasList).slice(0, maxLists)
  const generalList = hasList(null) ? [null] : []
  const genres = likedGenresWithList.length ? likedGenresWithList : generalList
  if (!genres.length) return null
  const works = await loadWorksOfLists(db, reader, lang, latestLists.day, genres)
  return { works, genres, updatedOn: latestLists.day }
}

function loadWorksOfLists(db: Db, reader: Id, lang: Locale, day: Day, genres: (Genre | null)[]): Promise<RankedWork[]> {
  const isInLists = sql`coalesce(bestsellers.genre, '') = any(${sqlArray(genres.map(genre => genre ?? ''), 'text')})`
  const isReadable = sql`(works.languages = '{}' or ${lang} = any(works.languages))
    and (works.titles = '{}' or jsonb_exists_any(works.titles, array[${lang}, 'en']))`
  return rows<RankedWork>(db, sql`
    select works.id as id, bestsellers.genre as "listGenre", nullif(${mainGenre}, 'other') as genre,
      (select rating from work_ratings where work_id = works.id and user_id = ${reader}) as "myRating",
      ${isNewEntry(addDays(day, -rankHistoryDays))} as new
    from bestsellers join works on works.id = bestsellers.work_id
    where bestsellers.day = ${day} and ${isInLists}
    order by ${isReadable} desc, rank`)
}

/** Whether a work wasn't in the same list on an earlier day. If there were no lists that day, nothing counts as new. */
function isNewEntry(earlierDay: Day): SQL {
  const hadLists = sql`exists (select from bestsellers earlier where earlier.day = ${earlierDay})`
  const wasInList = sql`exists (
    select from bestsellers earlier where earlier.day = ${earlierDay}
      and earlier.genre is not distinct from bestsellers.genre and earlier.work_id = bestsellers.work_id)`
  return sql`(${hadLists} and not ${wasInList})`
}

export function buildBestsellerLists(ranking: BestsellerRanking, buildTip: TipBuilder): BestsellerLists {
  const buildEntry = ({ id, genre, myRating, new: isNew }: RankedWork) => {
    const tip = buildTip(id, null)
    if (!tip) return null
    const { myStatus, myUserBookId } = tip.book
    return { ...tip, genre, myRating, new: isNew, myStatus, myUserBookId }
  }
  const lists = ranking.genres.map(listGenre => {
    const worksOfList = ranking.works.filter(work => work.listGenre === listGenre)
    const entries = worksOfList.flatMap(work => buildEntry(work) ?? [])
    return { genre: listGenre, books: entries.map((entry, index) => ({ ...entry, rank: index + 1 })) }
  })
  return { lists, updatedOn: ranking.updatedOn }
}

export async function loadBestsellers(db: Db, reader: Id, lang: Locale): Promise<BestsellerLists> {
  const { shelfGenres } = await loadTaste(db, reader)
  const ranking = await loadBestsellerRanking(db, reader, lang, shelfGenres)
  if (!ranking) return { lists: [], updatedOn: utcDay() }
  const friends = await loadFriends(db, reader)
  return buildBestsellerLists(ranking, await loadTipBuilder(db, reader, friends, ranking.works.map(({ id }) => id)))
}

import { lt, sql } from 'drizzle-orm'
import { addDays } from '@contract/days'
import type { Genre, Locale } from '@contract/keys'
import type { BestsellerLists, BestsellerTip, Day, Id } from '@contract/records'
import { utcDay } from '../clock'
import { firstRow, list, rows, type Db } from '../db'
import { bestsellers, works } from '../db/schema'
import { bookRecord, mainGenre, seenBy } from '../records/books'
import type { Services } from '../services'
import { friendEntries } from './friendEntries'
import { tasteOf } from './known'

const [longest, shortest, listsShown] = [10, 4, 6]
/** How far back a book counts as wanted, and how long a list is remembered to tell what is new. */
const [wantedDays, rememberedDays] = [90, 7]

/** Works out the lists of a day once: what most readers have put on their pile lately. */
export async function rankBestsellers({ db }: Pick<Services, 'db'>) {
  const day = utcDay()
  await db.transaction(async tx => {
    await tx.delete(bestsellers).where(lt(bestsellers.day, addDays(day, -rememberedDays)))
    if (await tx.$count(bestsellers, sql`${bestsellers.day} = ${day}`)) return
    await tx.execute(sql`
      with wanted as (
        select work_id, count(distinct user_id) as readers from user_books
        where tbr_on > ${addDays(day, -wantedDays)} and level <> 'private'
          and user_id not in (select id from users where erasure_at is not null)
        group by work_id
      ), ranked as (
        select genre, work_id, row_number() over (partition by genre order by readers desc, work_id) as rank
        from wanted join works on works.id = work_id
          cross join lateral (select null as genre union all select ${mainGenre}) lists
        where genre is distinct from 'other'
      )
      insert into bestsellers (day, genre, rank, work_id)
      select ${day}::date, genre, rank, work_id from ranked
      where rank <= ${longest} and exists (
        select from ranked others where others.genre is not distinct from ranked.genre and others.rank = ${shortest})`)
  })
}

type StoredTip = Omit<BestsellerTip, 'friends' | 'reason'> & { listed: Genre | null, fits: boolean }

/** One list for each genre the reader likes; for a reader without books the general one. Null without any list. */
export async function bestsellerLists(
  db: Db, reader: Id, lang: Locale, wanted: readonly Genre[],
): Promise<BestsellerLists | null> {
  const latest = await firstRow<{ day: Day | null }>(db, sql`select max(day)::text as day from bestsellers`)
  if (!latest?.day) return null
  const tips = await rows<StoredTip>(db, sql`
    select bestsellers.genre as listed, rank, ${bookRecord} as book, nullif(${mainGenre}, 'other') as genre,
      mine.status as "myStatus", mine.id as "myUserBookId",
      (select rating from work_ratings where work_id = ${works.id} and user_id = ${reader}) as "myRating",
      (${works.languages} = '{}' or ${lang} = any(${works.languages})) as fits,
      exists (select from bestsellers earlier where earlier.day = ${addDays(latest.day, -rememberedDays)}) and not exists (
        select from bestsellers earlier where earlier.day = ${addDays(latest.day, -rememberedDays)}
          and earlier.genre is not distinct from bestsellers.genre and earlier.work_id = ${works.id}) as new
    from bestsellers join works on ${works.id} = bestsellers.work_id ${seenBy(reader)}
    where bestsellers.day = ${latest.day}
      and ${wanted.length ? sql`bestsellers.genre = any(${list(wanted, 'text')})` : sql`bestsellers.genre is null`}
    order by fits desc, rank`)
  const friends = await friendEntries(db, reader, tips.map(({ book }) => book.id))
  const lists = (wanted.length ? wanted : [null]).flatMap(genre => {
    const books = tips.filter(tip => tip.listed === genre).map(({ listed: _, fits: __, ...tip }, index) =>
      ({ ...tip, rank: index + 1, reason: null, friends: friends.get(tip.book.id) ?? [] }))
    return books.length ? [{ genre, books }] : []
  })
  return lists.length ? { lists: lists.slice(0, listsShown), updatedOn: latest.day } : null
}

export async function allBestsellers(db: Db, reader: Id, lang: Locale): Promise<BestsellerLists> {
  const { shelfGenres } = await tasteOf(db, reader)
  return await bestsellerLists(db, reader, lang, shelfGenres) ?? { lists: [], updatedOn: utcDay() }
}

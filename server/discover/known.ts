import { sql } from 'drizzle-orm'
import type { Genre } from '@contract/keys'
import type { Id } from '@contract/records'
import { firstRow, type Db } from '../db'
import { found } from '../http/errors'
import { titleIn } from '../records/bookRecords'
import { record } from '../records/record'
import { shownToOthers } from '../visibility'
import { Taste, type KnownWork } from './taste'
import { traitsOf } from './traits'

/** Tastes change: of a large library the latest books tell enough, and all of it would take far longer. */
const latestWorks = (reader: Id) => sql`
  select work_id from user_books where user_id = ${reader} and newest
  order by coalesce(finished_on, added_on) desc, work_id limit 1000`

type Known = Pick<KnownWork, 'id' | 'title' | 'status' | 'rating' | 'lessLike'>

/** The taste of a reader, by what they have, rated and turned down. A work `asked` about can't speak for itself. */
export async function tasteOf(db: Db, reader: Id, asked: Id | null = null): Promise<Taste> {
  const { favourites, known } = found(await firstRow<{ favourites: Genre[], known: Known[] }>(db, sql`
    select favourite_genres as favourites, (
      select coalesce(json_agg(${record<Known>({
        id: sql`telling.work_id`,
        // Of their own copy; only a book on no shelf needs a look at the work.
        title: sql`coalesce(own.title, (
          select ${titleIn(sql`locale_of(${reader})`)} from works where works.id = telling.work_id))`,
        status: sql`own.status`,
        rating: sql`rated.rating`,
        lessLike: sql`coalesce(dismissed.kind = 'less_like_this', false)`,
      })} order by own.finished_on desc nulls last, telling.work_id), '[]')
      from (
        (${latestWorks(reader)}) union select work_id from quick_ratings where user_id = ${reader}
        union select work_id from dismissals where user_id = ${reader}
      ) telling
        left join user_books own on own.user_id = ${reader} and own.work_id = telling.work_id and own.newest
        left join work_ratings rated on rated.user_id = ${reader} and rated.work_id = telling.work_id
        left join dismissals dismissed on dismissed.user_id = ${reader} and dismissed.work_id = telling.work_id
      where telling.work_id is distinct from ${asked}::uuid
    ) as known
    from reader_settings where user_id = ${reader}`))
  const traits = await traitsOf(db, known.map(({ id }) => id))
  return new Taste(favourites, known.flatMap(work => {
    const own = traits.get(work.id)
    return own ? { ...own, ...work } : []
  }))
}

/** The readers with most works in common with the reader, at least five, as a query for their ids. */
export const readersAlike = (reader: Id) => sql`
  select user_id from user_books
  where work_id = any(array(${latestWorks(reader)})) and newest and user_id <> ${reader} and ${shownToOthers(sql`level`)}
    and user_id not in (select id from users where erasure_at is not null)
  group by user_id having count(*) >= 5
  order by count(*) desc, user_id limit 50`

interface Standing {
  /** How many works wait on the pile. */
  pile: number
  /** Whether fewer than `few` were read or rated. */
  hasFew: boolean
  alike: Id[]
}

export async function standingOf(db: Db, reader: Id, few: number): Promise<Standing> {
  return found(await firstRow<Standing>(db, sql`
    select (select count(*)::int from user_books where user_id = ${reader} and status = 'tbr' and newest) as pile, (
      select count(*) < ${few} from (
        (select work_id from user_books where user_id = ${reader} and status = 'read' and newest limit ${few})
        union (select work_id from work_ratings where user_id = ${reader} limit ${few})
      ) judged
    ) as "hasFew", array(${readersAlike(reader)}) as alike`))
}

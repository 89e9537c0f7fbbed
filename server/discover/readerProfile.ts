import { sql } from 'drizzle-orm'
import type { Genre } from '@contract/keys'
import type { Id } from '@contract/records'
import { firstRow, type Db } from '../db'
import { requireFound } from '../http/errors'
import { titleForViewer, titleJoins } from '../records/bookRecords'
import { jsonObject } from '../records/jsonObject'
import { shownToOthers } from '../visibility'
import { Taste, type ReaderWork } from './taste'
import { traitsOf } from './traits'

/** Whoever has read or rated fewer is a new reader. */
const firstBooks = 5

type Known = Pick<ReaderWork, 'id' | 'title' | 'status' | 'rating' | 'lessLike'>

interface Told {
  favourites: Genre[]
  known: Known[]
}

/**
 * What tells of a reader's taste, with `more` about them. Tastes change: of a large library the latest books, `latest`,
 * tell enough, and all of it would take far longer. A work `asked` about can't speak for itself.
 */
const told = (reader: Id, asked: Id | null, more = sql``) => sql`
  with latest as materialized (
    select work_id, title, status, finished_on from user_books where user_id = ${reader} and newest
    order by coalesce(finished_on, added_on) desc, work_id limit 1000
  ), others as (
    select work_id from quick_ratings where user_id = ${reader}
    union select work_id from dismissals where user_id = ${reader}
    except select work_id from latest
  )
  select favourite_genres as favourites, (
    select coalesce(json_agg(${jsonObject<Known>({
      id: sql`telling.work_id`,
      title: sql`telling.title`,
      status: sql`telling.status`,
      rating: sql`rated.rating`,
      lessLike: sql`coalesce(dismissed.kind = 'less_like_this', false)`,
    })} order by telling.finished_on desc nulls last, telling.work_id), '[]')
    from (
      select * from latest
      union all
      select works.id, ${titleForViewer}, mine.status, mine.finished_on
      from others join works on works.id = work_id ${titleJoins(reader)}
    ) telling
      left join work_ratings rated on rated.user_id = ${reader} and rated.work_id = telling.work_id
      left join dismissals dismissed on dismissed.user_id = ${reader} and dismissed.work_id = telling.work_id
    where telling.work_id is distinct from ${asked}::uuid
  ) as known ${more}
  from reader_settings where user_id = ${reader}`

/** The taste of a reader, by what they have, rated and turned down. */
export async function loadTaste(db: Db, reader: Id): Promise<Taste> {
  return tasteBy(db, requireFound(await firstRow<Told>(db, told(reader, null))))
}

async function tasteBy(db: Db, { favourites, known }: Told): Promise<Taste> {
  const traits = await traitsOf(db, known.map(({ id }) => id))
  return new Taste(favourites, known.flatMap(work => {
    const own = traits.get(work.id)
    return own ? { ...own, ...work } : []
  }))
}

interface Standing {
  taste: Taste
  /** How many works wait on the pile. */
  pile: number
  /** Whether fewer than five were read or rated. */
  isNew: boolean
  /** Those with most works in common, at least five. */
  readersAlike: Id[]
}

/** The taste of a reader with all that places them among others. */
export async function loadReaderProfile(db: Db, reader: Id, asked: Id | null = null): Promise<Standing> {
  const { favourites, known, ...standing } = requireFound(await firstRow<Told & Omit<Standing, 'taste'>>(db, told(reader, asked, sql`
    , (select count(*)::int from user_books where user_id = ${reader} and status = 'tbr' and newest) as pile, (
      select count(*) < ${firstBooks} from (
        (select work_id from user_books where user_id = ${reader} and status = 'read' and newest limit ${firstBooks})
        union (select work_id from work_ratings where user_id = ${reader} limit ${firstBooks})
      ) judged
    ) as "isNew", array(
      select user_id from user_books
      where work_id = any(array(select work_id from latest)) and newest and user_id <> ${reader}
        and ${shownToOthers(sql`level`)} and user_id not in (select id from users where erasure_at is not null)
      group by user_id having count(*) >= 5
      order by count(*) desc, user_id limit 50
    ) as "readersAlike"`)))
  return { taste: await tasteBy(db, { favourites, known }), ...standing }
}

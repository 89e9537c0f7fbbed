import { sql, type SQL } from 'drizzle-orm'
import type { Genre } from '@contract/keys'
import type { Id } from '@contract/records'
import { firstRow, type Db } from '../db'
import { requireFound } from '../http/errors'
import { titleForViewer, titleJoins } from '../records/bookRecords'
import { jsonObject } from '../records/jsonObject'
import { shownToOthers } from '../visibility'
import { Taste, type ReaderWork } from './taste'
import { loadTraits } from './traits'

/** Readers are new until they have read or rated this many books. */
const newReaderLimit = 5
const minCommonBooks = 5
const maxSimilarReaders = 50

type KnownWork = Pick<ReaderWork, 'id' | 'title' | 'status' | 'rating' | 'lessLike'>

interface TasteRow { favourites: Genre[], known: KnownWork[] }

/** The latest books are enough, since tastes change, and more would be slow. */
const maxLatestBooks = 1000

/**
 * Selects what the reader's taste is based on. `moreColumns` can use the subquery `latest_books`. To explain why a work
 * suits the reader, exclude it, or it would be its own reason.
 */
function tasteQuery(reader: Id, excludedWork: Id | null, moreColumns: SQL[] = []): SQL {
  const columns = [
    sql`favourite_genres as favourites`,
    sql`(${knownWorkRecords(reader, sql`latest_books`, excludedWork)}) as known`,
    ...moreColumns,
  ]
  return sql`
    with latest_books as materialized (
      select work_id, title, status, finished_on from user_books where user_id = ${reader} and newest
      order by coalesce(finished_on, added_on) desc, work_id limit ${maxLatestBooks}
    )
    select ${sql.join(columns, sql`, `)} from reader_settings where user_id = ${reader}`
}

/** Selects the reader's latest books, and other works that they rated or dismissed. For `tasteQuery`. */
function knownWorkRecords(reader: Id, latestBooks: SQL, excludedWork: Id | null): SQL {
  const ratedOrDismissed = sql`
    select work_id from quick_ratings where user_id = ${reader}
    union select work_id from dismissals where user_id = ${reader}`
  const knownWorks = sql`
    select * from ${latestBooks}
    union all
    select works.id, ${titleForViewer}, mine.status, mine.finished_on
    from (${ratedOrDismissed} except select work_id from ${latestBooks}) others
      join works on works.id = work_id ${titleJoins(reader)}`
  return sql`
    select coalesce(json_agg(${jsonObject<KnownWork>({
      id: sql`known_work.work_id`,
      title: sql`known_work.title`,
      status: sql`known_work.status`,
      rating: sql`rated.rating`,
      lessLike: sql`coalesce(dismissed.kind = 'less_like_this', false)`,
    })} order by known_work.finished_on desc nulls last, known_work.work_id), '[]')
    from (${knownWorks}) known_work
      left join work_ratings rated on rated.user_id = ${reader} and rated.work_id = known_work.work_id
      left join dismissals dismissed on dismissed.user_id = ${reader} and dismissed.work_id = known_work.work_id
    where known_work.work_id is distinct from ${excludedWork}::uuid`
}

export async function loadTaste(db: Db, reader: Id): Promise<Taste> {
  return buildTaste(db, requireFound(await firstRow<TasteRow>(db, tasteQuery(reader, null))))
}

async function buildTaste(db: Db, { favourites, known }: TasteRow): Promise<Taste> {
  const traits = await loadTraits(db, known.map(({ id }) => id))
  return new Taste(favourites, known.flatMap(work => {
    const workTraits = traits.get(work.id)
    return workTraits ? { ...workTraits, ...work } : []
  }))
}

export interface ReaderProfile {
  taste: Taste
  tbrCount: number
  isNewReader: boolean
  /** Similar readers, with the most works in common first. */
  similarReaderIds: Id[]
}

/** Loads a reader's taste, and how they compare with other readers. `latest_books` is a subquery of `tasteQuery`. */
export async function loadReaderProfile(db: Db, reader: Id, excludedWork: Id | null = null): Promise<ReaderProfile> {
  const tbrCount = sql`(select count(*)::int from user_books where user_id = ${reader} and status = 'tbr' and newest)`
  const isNewReader = sql`(
    select count(*) < ${newReaderLimit} from (
      (select work_id from user_books where user_id = ${reader} and status = 'read' and newest limit ${newReaderLimit})
      union (select work_id from work_ratings where user_id = ${reader} limit ${newReaderLimit})
    ) read_or_rated)`
  const similarReaderIds = sql`array(
    select user_id from user_books
    where work_id = any(array(select work_id from latest_books)) and newest and user_id <> ${reader}
      and ${shownToOthers(sql`level`)} and user_id not in (select id from users where erasure_at is not null)
    group by user_id having count(*) >= ${minCommonBooks}
    order by count(*) desc, user_id limit ${maxSimilarReaders})`
  const query = tasteQuery(reader, excludedWork, [
    sql`${tbrCount} as "tbrCount"`, sql`${isNewReader} as "isNewReader"`, sql`${similarReaderIds} as "similarReaderIds"`,
  ])
  const row = requireFound(await firstRow<TasteRow & Omit<ReaderProfile, 'taste'>>(db, query))
  const { favourites, known, ...profile } = row
  return { ...profile, taste: await buildTaste(db, { favourites, known }) }
}

import { sql } from 'drizzle-orm'
import type { Genre } from '@contract/keys'
import type { AuthorRef, Id } from '@contract/records'
import { firstRow, rows, type Db } from '../db'
import { works } from '../db/schema'
import { found } from '../http/errors'
import { record } from '../records/record'
import { Taste, type KnownWork } from './taste'

/** What the database tells of a work's likeness: its authors with their names, too. */
export type StoredWork<Work> = Omit<Work, 'authors'> & { authors: AuthorRef[] }

export function withAuthorIds<Work extends { authors: readonly Id[] }>(stored: StoredWork<Work>): Work {
  return { ...stored, authors: stored.authors.map(author => author.id) } as unknown as Work
}

/** Tastes change: of a large library the latest books tell enough, and all of it would take far longer. */
const latestWorks = (reader: Id) => sql`
  select work_id from user_books where user_id = ${reader} and newest
  order by coalesce(finished_on, added_on) desc, work_id limit 1000`

/** The taste of a reader, by what they have, rated and turned down. A work `asked` about can't speak for itself. */
export async function tasteOf(db: Db, reader: Id, asked: Id | null = null): Promise<Taste> {
  const { favourites, known } = found(await firstRow<{ favourites: Genre[], known: string }>(db, sql`
    select favourite_genres as favourites, (
      select coalesce(json_agg(${record<StoredWork<KnownWork>>({
        id: works.id,
        title: works.title,
        genres: works.genres,
        authors: works.authorRefs,
        tags: works.tags,
        status: sql`own.status`,
        rating: sql`rated.rating`,
        lessLike: sql`coalesce(dismissed.kind = 'less_like_this', false)`,
      })} order by own.finished_on desc nulls last, ${works.id}), '[]')::text
      from (
        (${latestWorks(reader)}) union select work_id from quick_ratings where user_id = ${reader}
        union select work_id from dismissals where user_id = ${reader}
      ) telling
        join works on ${works.id} = telling.work_id
        left join user_books own on own.user_id = ${reader} and own.work_id = telling.work_id and own.newest
        left join work_ratings rated on rated.user_id = ${reader} and rated.work_id = telling.work_id
        left join dismissals dismissed on dismissed.user_id = ${reader} and dismissed.work_id = telling.work_id
      where telling.work_id is distinct from ${asked}::uuid
    ) as known
    from reader_settings where user_id = ${reader}`))
  return new Taste(favourites, (JSON.parse(known) as StoredWork<KnownWork>[]).map(withAuthorIds))
}

/** How many works wait on the reader's pile, and whether fewer than `few` were read or rated. */
export async function countKnown(db: Db, reader: Id, few: number): Promise<{ pile: number, hasFew: boolean }> {
  return found(await firstRow(db, sql`
    select (select count(*)::int from user_books where user_id = ${reader} and status = 'tbr' and newest) as pile, (
      select count(*) < ${few} from (
        (select work_id from user_books where user_id = ${reader} and status = 'read' and newest limit ${few})
        union (select work_id from work_ratings where user_id = ${reader} limit ${few})
      ) judged
    ) as "hasFew"`))
}

/** The readers with most works in common with the reader, at least five, as a query for their ids. */
export const readersAlike = (reader: Id) => sql`
  select theirs.user_id from (${latestWorks(reader)}) own
    join user_books theirs on theirs.work_id = own.work_id and theirs.newest
  where theirs.user_id <> ${reader} and theirs.level <> 'private'
    and theirs.user_id not in (select id from users where erasure_at is not null)
  group by theirs.user_id having count(*) >= 5
  order by count(*) desc, theirs.user_id limit 50`

export async function alikeReaders(db: Db, reader: Id): Promise<Id[]> {
  return (await rows<{ user_id: Id }>(db, readersAlike(reader))).map(alike => alike.user_id)
}

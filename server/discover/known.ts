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

/** The taste of a reader, by all they have, rated and turned down. A work `asked` about can't speak for itself. */
export async function tasteOf(db: Db, reader: Id, asked?: Id): Promise<Taste> {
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
      from (select * from user_books where user_id = ${reader} and newest) own
        full join (select * from work_ratings where user_id = ${reader}) rated on rated.work_id = own.work_id
        full join (select * from dismissals where user_id = ${reader}) dismissed
          on dismissed.work_id = coalesce(own.work_id, rated.work_id)
        -- The limit keeps the planner from reading the whole catalogue for a large library.
        cross join lateral (
          select * from works where id = coalesce(own.work_id, rated.work_id, dismissed.work_id) limit 1) works
    ) as known
    from reader_settings where user_id = ${reader}`))
  const stored = (JSON.parse(known) as StoredWork<KnownWork>[]).filter(({ id }) => id !== asked)
  return new Taste(favourites, stored.map(withAuthorIds))
}

/** Readers with at least five works in common with the reader, as a query for their ids. */
export const readersAlike = (reader: Id) => sql`
  select theirs.user_id from user_books own join user_books theirs on theirs.work_id = own.work_id and theirs.newest
  where own.user_id = ${reader} and own.newest and theirs.user_id <> ${reader} and theirs.level <> 'private'
    and theirs.user_id not in (select id from users where erasure_at is not null)
  group by theirs.user_id having count(*) >= 5`

export async function alikeReaders(db: Db, reader: Id): Promise<Id[]> {
  return (await rows<{ user_id: Id }>(db, readersAlike(reader))).map(alike => alike.user_id)
}

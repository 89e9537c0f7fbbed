import { sql } from 'drizzle-orm'
import type { Id } from '@contract/records'
import { isTitled, withoutSubtitle } from '../books/recognise'
import { rows, type Db } from '../db'
import type { ImportedRow } from '../db/schema'

export type Verdict = { state: 'found' | 'review', workId: Id | null } | { state: 'missing' | 'retrying', workId: null }

/**
 * The works of the catalogue that rows tell of, one for each row or null. `found`: the number is the same, or title and
 * one author. `review`: the title is the same only without its subtitle, or the author only by surname.
 */
export async function matchRows(db: Db, given: ImportedRow[]): Promise<(Verdict | null)[]> {
  const facts = JSON.stringify(given.map(({ title, authors, isbn }, place) => ({
    place, title, short_title: withoutSubtitle(title), authors, isbn,
  })))
  const matches = await rows<{ workId: Id | null, sure: boolean }>(db, sql`
    with given as materialized (
      select place, isbn, search_key(title) as title_key, search_key(short_title) as short_key,
        array(select search_key(name) from unnest(authors) as name) as author_keys,
        array(select regexp_replace(search_key(name), '^.* ', '') from unnest(authors) as name) as surnames
      from json_to_recordset(${facts}::json)
        as facts (place int, title text, short_title text, authors text[], isbn text)
    ), known as materialized (
      select *, coalesce((select work_id from editions where isbn13 = isbn), (
        select works.id from works join work_authors on work_id = works.id join authors on authors.id = author_id
        where works.title_key = given.title_key and given.title_key <> '' and key = any(author_keys)
        order by works.id limit 1)) as id
      from given
    )
    select coalesce(known.id, alike.id) as "workId", known.id is not null or alike.sure as sure
    from known left join lateral (
      select works.id, key = any(author_keys) and ${isTitled(sql`known.title_key`)} as sure
      from authors join work_authors on author_id = authors.id join works on works.id = work_id
      where known.id is null and known.short_key <> '' and regexp_replace(key, '^.* ', '') = any(surnames)
        and (${isTitled(sql`known.short_key`)} or works.short_key = known.short_key
          or ${isTitled(sql`known.title_key`)})
      order by sure desc, works.id limit 1
    ) alike on true
    order by place`)
  return matches.map(({ workId, sure }) => workId ? { state: sure ? 'found' : 'review', workId } : null)
}

/** What becomes of a row that no catalogue knows: with a title and an author it can make a work of its own. */
export function verdictAlone({ title, authors, isbn }: ImportedRow): Verdict {
  if (!title || !authors.length) return { state: 'missing', workId: null }
  return { state: isbn ? 'found' : 'review', workId: null }
}

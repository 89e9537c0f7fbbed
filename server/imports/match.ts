import { sql } from 'drizzle-orm'
import type { Id } from '@contract/records'
import { withoutSubtitle } from '../books/works'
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
    )
    select work_id as "workId", sure from given left join lateral (
      select work_id, true as sure, 1 as rank from editions where isbn13 = given.isbn
      union all
      select works.id, matched.sure, 2 from works
        join work_authors on work_id = works.id join authors on authors.id = author_id
        cross join lateral (select key = any(author_keys) and search_text like '%| ' || given.title_key || ' |%' as sure) matched
      where given.short_key <> '' and regexp_replace(key, '^.* ', '') = any(surnames)
        and (search_text like '%| ' || given.short_key || ' |%' or works.short_key = given.short_key
          or search_text like '%| ' || given.title_key || ' |%')
      order by rank, sure desc, work_id limit 1
    ) match on true
    order by place`)
  return matches.map(({ workId, sure }) => workId ? { state: sure ? 'found' : 'review', workId } : null)
}

/** What becomes of a row that no catalogue knows: with a title and an author it can make a work of its own. */
export function verdictAlone({ title, authors, isbn }: ImportedRow): Verdict {
  if (!title || !authors.length) return { state: 'missing', workId: null }
  return { state: isbn ? 'found' : 'review', workId: null }
}

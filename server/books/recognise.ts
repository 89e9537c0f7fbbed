import { sql, type SQL } from 'drizzle-orm'
import { isbnForms, isValidIsbn } from '@contract/isbn'
import type { Id } from '@contract/records'
import { rows, type Db } from '../db'
import type { WorkFacts } from './works'

// How the catalogue knows a work again, whoever tells of it.

interface Recognised {
  titleKey: string
  authorKeys: string[]
  workId: Id | null
}

/**
 * Whether a work has a title, by its key. To be asked of an author's works: looking for a title among all works takes
 * much longer.
 */
export const isTitled = (key: SQL) => sql`strpos(search_text, '| ' || ${key} || ' |') > 0`

/** Finds the works that the catalogue has already. */
export async function recognise(tx: Db, facts: WorkFacts[]): Promise<Recognised[]> {
  const given = facts.map((work, place) => ({
    place,
    id: work.id ?? null,
    title: work.title,
    authors: work.authors.map(author => author.name),
    outside_key: work.outsideKey ?? null,
    isbns: (work.editions ?? []).flatMap(edition => isbn13Of(edition.isbn) ?? []),
  }))
  return rows<Recognised>(tx, sql`
    with given as materialized (
      select place, id, outside_key, isbns, search_key(title) as title_key,
        array(select search_key(name) from unnest(authors) with ordinality as names (name, at) order by at) as author_keys
      from json_to_recordset(${JSON.stringify(given)}::json)
        as facts (place int, id uuid, title text, authors text[], outside_key text, isbns text[])
    )
    select title_key as "titleKey", author_keys as "authorKeys", coalesce(given.id,
      (select works.id from works where works.outside_key = given.outside_key),
      (select work_id from editions where isbn13 = any(isbns) limit 1),
      (select works.id from authors join work_authors on author_id = authors.id join works on works.id = work_id
        where key = any(author_keys) and ${isTitled(sql`given.title_key`)}
        order by works.title_key <> given.title_key, works.id limit 1)
    ) as "workId"
    from given order by place`)
}

function isbn13Of(isbn: string | undefined): string | null {
  return isbn !== undefined && isValidIsbn(isbn) ? isbnForms(isbn).isbn13 : null
}

/** `Sapiens` of `Sapiens: A Brief History`, and `Dune` of `Dune (Dune Chronicles, #1)`. */
export function withoutSubtitle(title: string): string {
  return title.replace(/\s*(\(.*\)\s*$|[:;].*$)/, '') || title
}

import { sql } from 'drizzle-orm'
import type { Id } from '@contract/records'
import { list, rows, type Db } from '../db'
import type { Candidate } from './pool'
import { traitsOf, type WorkTraits } from './traits'

/** Of an author's works. Some names stand for thousands, and looking at all of them held up everybody. */
const mostVolumes = 300

/**
 * Leaves out what nobody should go on with: works whose author has an earlier one that the reader hasn't begun, or
 * didn't like, if it shares half of their tags, or one that no other author has, such as the name of a detective. Only
 * those `inSight` are looked at.
 */
export async function firstVolumes(
  db: Db, reader: Id, ranked: readonly Candidate[], inSight: readonly Candidate[],
): Promise<Candidate[]> {
  const authors = [...new Set(inSight.flatMap(work => work.authors))]
  const volumes = await rows<{ id: Id }>(db, sql`
    select distinct work_id as id from unnest(${list(authors, 'uuid')}) as author cross join lateral (
      select work_id from work_authors where author_id = author and work_id not in (
        select work_id from user_books
        where user_id = ${reader} and status in ('read', 'reading', 'paused') and coalesce(rating, 3) > 2
        union all select work_id from quick_ratings where user_id = ${reader} and rating > 2)
      order by work_id limit ${mostVolumes}
    ) volumes`)
  const byAuthor = new Map<Id, WorkTraits[]>()
  for (const volume of (await traitsOf(db, volumes.map(({ id }) => id))).values()) {
    if (!volume.firstPublished || !volume.tags.length) continue
    for (const author of volume.authors) byAuthor.set(author, [...byAuthor.get(author) ?? [], volume])
  }
  const telling = tagsOfOneAuthor(ranked)
  const isLater = ({ authors, firstPublished, tags }: Candidate) =>
    authors.flatMap(author => byAuthor.get(author) ?? []).some(earlier => {
      const shared = placeOf(earlier) < placeOf({ firstPublished, tags })
        ? tags.filter(tag => earlier.tags.includes(tag)) : []
      return shared.length > 0 && (2 * shared.length >= tags.length || shared.some(tag => telling.has(tag)))
    })
  const later = new Set(inSight.filter(isLater))
  return ranked.filter(work => !later.has(work))
}

/** Of two volumes of one year the second is tagged as a sequel. */
const placeOf = ({ firstPublished, tags }: Pick<WorkTraits, 'firstPublished' | 'tags'>) =>
  (firstPublished ?? 0) + (tags.includes('sequel') ? 0.5 : 0)

function tagsOfOneAuthor(works: readonly Candidate[]): Set<string> {
  const authors = new Map<string, Set<Id | undefined>>()
  for (const { tags, authors: [author] } of works) {
    for (const tag of tags) authors.set(tag, (authors.get(tag) ?? new Set()).add(author))
  }
  return new Set([...authors].filter(([, { size }]) => size === 1).map(([tag]) => tag))
}

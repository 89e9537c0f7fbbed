import { sql } from 'drizzle-orm'
import type { Id } from '@contract/records'
import { sqlArray, rows, type Db } from '../db'
import { share } from './fitting'
import type { Candidate } from './pool'
import { traitsOf, type WorkTraits } from './traits'

/** Of an author's works. Some names stand for thousands, and looking at all of them held up everybody. */
const mostVolumes = 300

/** Those that nobody should go on with: they follow an earlier one which the reader hasn't begun, or didn't like. */
export async function laterVolumes(db: Db, reader: Id, works: readonly Candidate[]): Promise<ReadonlySet<Candidate>> {
  const followers = works.filter(work => (work.volume?.number ?? 0) > 1 || heroes(work).length)
  const authors = [...new Set(followers.flatMap(work => work.authors))]
  const volumes = await rows<{ id: Id }>(db, sql`
    select distinct work_id as id from unnest(${sqlArray(authors, 'uuid')}) as author cross join lateral (
      select work_id from work_authors where author_id = author and work_id not in (
        select work_id from user_books
        where user_id = ${reader} and status in ('read', 'reading', 'paused') and coalesce(rating, 3) > 2
        union all select work_id from quick_ratings where user_id = ${reader} and rating > 2)
      order by work_id limit ${mostVolumes}
    ) volumes`)
  const byAuthor = new Map<Id, WorkTraits[]>()
  for (const volume of (await traitsOf(db, volumes.map(({ id }) => id))).values()) {
    for (const author of volume.authors) byAuthor.set(author, [...byAuthor.get(author) ?? [], volume])
  }
  return new Set(followers.filter(work =>
    work.authors.flatMap(author => byAuthor.get(author) ?? []).some(other => follows(work, other))))
}

/** By its place in a series that we know; else it came out later and has the same hero. */
function follows(work: WorkTraits, other: WorkTraits): boolean {
  if (work.volume && other.volume) {
    return work.volume.series === other.volume.series && work.volume.number > other.volume.number
  }
  return !other.isBoxSetOrGuide && !!other.firstPublished && other.firstPublished < (work.firstPublished ?? 0)
    && share(heroes(work), heroes(other))
}

/** Whom the outside catalogue names among the subjects: `jack_reacher_fictitious_character`. */
const heroes = ({ tags }: Pick<WorkTraits, 'tags'>) => tags.filter(tag => tag.includes('fictitious_character'))

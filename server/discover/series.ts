import { sql } from 'drizzle-orm'
import type { Id } from '@contract/records'
import { sqlArray, rows, type Db } from '../db'
import { overlaps } from './moodsAndSeasons'
import type { Candidate } from './pool'
import { loadTraits, type WorkTraits } from './traits'

/** Of an author's works. Some names stand for thousands, and looking at all of them held up everybody. */
const maxWorksPerAuthor = 300

/** Those that nobody should go on with: they follow an earlier one which the reader hasn't begun, or didn't like. */
export async function findLaterVolumes(
  db: Db, reader: Id, works: readonly Candidate[],
): Promise<ReadonlySet<Candidate>> {
  const possibleFollowers = works.filter(work => (work.volume?.number ?? 0) > 1 || heroTags(work).length)
  const authors = [...new Set(possibleFollowers.flatMap(work => work.authors))]
  const unfinishedWorks = await rows<{ id: Id }>(db, sql`
    select distinct work_id as id from unnest(${sqlArray(authors, 'uuid')}) as author cross join lateral (
      select work_id from work_authors where author_id = author and work_id not in (
        select work_id from user_books
        where user_id = ${reader} and status in ('read', 'reading', 'paused') and coalesce(rating, 3) > 2
        union all select work_id from quick_ratings where user_id = ${reader} and rating > 2)
      order by work_id limit ${maxWorksPerAuthor}
    ) volumes`)
  const worksByAuthor = new Map<Id, WorkTraits[]>()
  for (const work of (await loadTraits(db, unfinishedWorks.map(({ id }) => id))).values()) {
    for (const author of work.authors) worksByAuthor.set(author, [...worksByAuthor.get(author) ?? [], work])
  }
  return new Set(possibleFollowers.filter(work =>
    work.authors.flatMap(author => worksByAuthor.get(author) ?? []).some(earlier => follows(work, earlier))))
}

/** By its place in a series that we know; else it came out later and has the same hero. */
function follows(work: WorkTraits, other: WorkTraits): boolean {
  if (work.volume && other.volume) {
    return work.volume.series === other.volume.series && work.volume.number > other.volume.number
  }
  const cameOutLater = !!other.firstPublished && other.firstPublished < (work.firstPublished ?? 0)
  return !other.isBoxSetOrGuide && cameOutLater && overlaps(heroTags(work), heroTags(other))
}

/** Whom the outside catalogue names among the subjects: `jack_reacher_fictitious_character`. */
const heroTags = ({ tags }: Pick<WorkTraits, 'tags'>) => tags.filter(tag => tag.includes('fictitious_character'))

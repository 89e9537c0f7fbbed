import { sql } from 'drizzle-orm'
import type { Id } from '@contract/records'
import { sqlArray, rows, type Db } from '../db'
import { overlaps } from './moodsAndSeasons'
import type { Candidate } from './pool'
import { appendTo } from './similarityIndex'
import { loadTraits, type WorkTraits } from './traits'

/** Some authors have thousands of works, and comparing all of them would block the server. */
const maxWorksPerAuthor = 300

/** Finds later volumes of series whose earlier volumes the reader hasn't begun, or didn't like. */
export async function findLaterVolumes(db: Db, reader: Id, works: readonly Candidate[]): Promise<Set<Candidate>> {
  const mayBeLaterVolume = (work: Candidate) => (work.volume?.number ?? 0) > 1 || characterTags(work).length > 0
  const possibleLaterVolumes = works.filter(mayBeLaterVolume)
  const authors = [...new Set(possibleLaterVolumes.flatMap(work => work.authors))]
  const unreadOrDislikedByAuthor = new Map<Id, WorkTraits[]>()
  for (const work of await loadUnreadOrDislikedWorks(db, reader, authors)) {
    for (const author of work.authors) appendTo(unreadOrDislikedByAuthor, author, work)
  }
  return new Set(possibleLaterVolumes.filter(work => {
    const unreadOrDisliked = work.authors.flatMap(author => unreadOrDislikedByAuthor.get(author) ?? [])
    return unreadOrDisliked.some(otherWork => isLaterVolumeThan(work, otherWork))
  }))
}

async function loadUnreadOrDislikedWorks(db: Db, reader: Id, authors: Id[]): Promise<WorkTraits[]> {
  const begunAndNotDisliked = sql`
    select work_id from user_books
    where user_id = ${reader} and status in ('read', 'reading', 'paused') and (rating is null or rating > 2)
    union all select work_id from quick_ratings where user_id = ${reader} and rating > 2`
  const unreadOrDisliked = await rows<{ id: Id }>(db, sql`
    select distinct work_id as id from unnest(${sqlArray(authors, 'uuid')}) as author cross join lateral (
      select work_id from work_authors where author_id = author and work_id not in (${begunAndNotDisliked})
      order by work_id limit ${maxWorksPerAuthor}
    ) volumes`)
  return [...(await loadTraits(db, unreadOrDisliked.map(({ id }) => id))).values()]
}

/** Whether a work continues another: by its number in a curated series, or else by a shared hero and a later date. */
function isLaterVolumeThan(work: WorkTraits, other: WorkTraits): boolean {
  if (work.volume && other.volume) {
    return work.volume.series === other.volume.series && work.volume.number > other.volume.number
  }
  const cameOutLater = !!other.firstPublished && other.firstPublished < (work.firstPublished ?? 0)
  return !other.isBoxSetOrGuide && cameOutLater && overlaps(characterTags(work), characterTags(other))
}

/** Tags that name a fictional character, such as `jack_reacher_fictitious_character`. */
const characterTags = ({ tags }: Pick<WorkTraits, 'tags'>) => tags.filter(tag => tag.includes('fictitious_character'))

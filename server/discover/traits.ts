import { sql } from 'drizzle-orm'
import { seasons, type Locale, type Season } from '@contract/keys'
import type { AuthorRef, Id } from '@contract/records'
import { wholeWordPattern } from '../books/seasonWords'
import { boxSetPattern } from '../books/titleWords'
import { minuteMs, now } from '../clock'
import { queryJsonList, sqlArray, type Db } from '../db'
import { works } from '../db/schema'
import { jsonObject } from '../records/jsonObject'
import { findCuratedFacts, type CuratedFacts } from './curatedFacts'
import { seasonKeywords } from './moodsAndSeasons'
import type { Traits } from './similarityIndex'

/** The properties of a work that decide whom it suits. They are the same for all readers. */
export interface WorkTraits extends Traits, CuratedFacts {
  id: Id
  firstPublished: number | null
  languages: readonly Locale[]
  /** The languages of its titles. Empty if they are unknown. */
  titledIn: readonly string[]
  hasCover: boolean
  /** Seasons that the title, tags or description mention. */
  seasons: readonly Season[]
  /** Whether the work is a box set or a study guide, which is nobody's next read. */
  isBoxSetOrGuide: boolean
}

/** Each page compares about a thousand works, mostly the same ones, so their traits are cached for some minutes. */
const [cacheMs, maxCachedWorks] = [10 * minuteMs, 20_000]
type TraitsCache = Map<Id, { work: WorkTraits, expiresAt: number }>
const caches = new WeakMap<Db, TraitsCache>()

/** Loads the traits of works by id, from the cache if possible. Deleted works are left out. */
export async function loadTraits(db: Db, ids: readonly Id[]): Promise<Map<Id, WorkTraits>> {
  const nowMs = now().getTime()
  const cache: TraitsCache = caches.get(db) ?? new Map()
  caches.set(db, cache)
  const traits = new Map<Id, WorkTraits>()
  for (const id of ids) {
    const cached = cache.get(id)
    if (cached && cached.expiresAt > nowMs) traits.set(id, cached.work)
  }
  const missingIds = ids.filter(id => !traits.has(id))
  if (!missingIds.length) return traits

  if (cache.size + missingIds.length > maxCachedWorks) cache.clear()
  for (const work of await queryTraits(db, missingIds)) {
    traits.set(work.id, work)
    cache.set(work.id, { work, expiresAt: nowMs + cacheMs })
  }
  return traits
}

interface StoredWork extends Omit<WorkTraits, 'authors' | 'seasons' | 'isBoxSetOrGuide' | keyof CuratedFacts> {
  title: string
  authors: AuthorRef[]
  text: string
}

async function queryTraits(db: Db, ids: Id[]): Promise<WorkTraits[]> {
  const storedWorks = await queryJsonList<StoredWork>(db, sql`
    select ${jsonObject<StoredWork>({
      id: works.id,
      title: works.title,
      genres: works.genres,
      authors: works.authorRefs,
      tags: works.tags,
      firstPublished: works.firstPublished,
      languages: works.languages,
      titledIn: sql`array(select jsonb_object_keys(works.titles))`,
      hasCover: sql`works.cover_file is not null`,
      text: sql`concat_ws(' ', works.title, array_to_string(works.tags, ' '), works.description)`,
    })} as record from works where works.id = any(${sqlArray(ids, 'uuid')})`)
  return storedWorks.parse().map(({ title, text, authors, ...work }) => ({
    ...work,
    ...findCuratedFacts(title, authors),
    authors: authors.map(({ id }) => id),
    seasons: seasons.filter(season => seasonPatterns.get(season)?.test(text)),
    isBoxSetOrGuide: boxSetOrGuidePattern.test(title),
  }))
}

const boxSetOrGuidePattern = new RegExp([
  `\\b(${boxSetPattern}|collection set|\\d+[- ]books?|(books?|volumes?|vols?\\.?|parts?|collection) \\d+ ?(-|–|&|to|and) ?\\d+)\\b`,
  '\\b(colou?ring book|study guide|sparknotes|cliffsnotes|summary of)\\b',
].join('|'), 'i')

const seasonPatterns = new Map(seasons.map(season => [season, wholeWordPattern(seasonKeywords(season))]))

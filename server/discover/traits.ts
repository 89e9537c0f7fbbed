import { sql } from 'drizzle-orm'
import { seasons, type Locale, type Season } from '@contract/keys'
import type { AuthorRef, Id } from '@contract/records'
import { wholeWordPattern } from '../books/seasonWords'
import { boxSetPattern } from '../books/titleWords'
import { minute, now } from '../clock'
import { queryJsonList, sqlArray, type Db } from '../db'
import { works } from '../db/schema'
import { jsonObject } from '../records/jsonObject'
import { curatedFacts, type CuratedFacts } from './curatedFacts'
import { seasonKeywords } from './fitting'
import type { Traits } from './similarityIndex'

/** What tells of a work whom it suits, whoever asks. */
export interface WorkTraits extends Traits, CuratedFacts {
  id: Id
  firstPublished: number | null
  languages: readonly Locale[]
  /** The languages whose readers know a title of it; none: nobody knows. */
  titledIn: readonly string[]
  hasCover: boolean
  /** Those that title, subjects or description name. */
  seasons: readonly Season[]
  /** Several books in a box, or a book about one: nobody's next read. */
  isBoxSetOrGuide: boolean
}

/** Every page looks at a thousand works, mostly the same ones: for some minutes they are kept. */
const [keptFor, mostKept] = [10 * minute, 20_000]
type Memory = Map<Id, { work: WorkTraits, until: number }>
const kept = new WeakMap<Db, Memory>()

/** The traits of works by their ids, without those that have gone. */
export async function traitsOf(db: Db, ids: readonly Id[]): Promise<Map<Id, WorkTraits>> {
  const time = now().getTime()
  const memory: Memory = kept.get(db) ?? new Map()
  kept.set(db, memory)
  const traits = new Map<Id, WorkTraits>()
  const missing = ids.filter(id => {
    const { work, until = 0 } = memory.get(id) ?? {}
    if (work && until > time) traits.set(id, work)
    return !traits.has(id)
  })
  if (!missing.length) return traits

  if (memory.size + missing.length > mostKept) memory.clear()
  for (const work of await lookUp(db, missing)) {
    traits.set(work.id, work)
    memory.set(work.id, { work, until: time + keptFor })
  }
  return traits
}

interface Stored extends Omit<WorkTraits, 'authors' | 'seasons' | 'isBoxSetOrGuide' | keyof CuratedFacts> {
  title: string
  authors: AuthorRef[]
  text: string
}

async function lookUp(db: Db, ids: Id[]): Promise<WorkTraits[]> {
  const stored = await queryJsonList<Stored>(db, sql`
    select ${jsonObject<Stored>({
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
  return stored.parse().map(({ title, text, authors, ...work }) => ({
    ...work,
    ...curatedFacts(title, authors),
    authors: authors.map(({ id }) => id),
    seasons: seasons.filter(season => patterns.get(season)?.test(text)),
    isBoxSetOrGuide: byproducts.test(title),
  }))
}

const byproducts = new RegExp([
  `\\b(${boxSetPattern}|collection set|\\d+[- ]books?|(books?|volumes?|vols?\\.?|parts?|collection) \\d+ ?(-|–|&|to|and) ?\\d+)\\b`,
  '\\b(colou?ring book|study guide|sparknotes|cliffsnotes|summary of)\\b',
].join('|'), 'i')

const patterns = new Map(seasons.map(season => [season, wholeWordPattern(seasonKeywords(season))]))

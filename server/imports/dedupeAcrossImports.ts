import { setImmediate as yieldToEventLoop } from 'node:timers/promises'
import { sql } from 'drizzle-orm'
import type { Day, Id } from '@contract/records'
import { searchKeys } from '../books/recognise'
import { normalizeName, normalizeTitle } from '../books/sameBook'
import { articlePattern } from '../books/titleWords'
import { rows, type Db } from '../db'
import type { ImportedRow } from '../db/schema'
import { isPartOrCollection, shorterTitles, withoutGenericSubtitle } from './findWorksForRows'

// Two services tell of one history in different words. Between their files more is known than a catalogue can know: the
// copy that was read, and the day on which it was finished.

interface ToldRow {
  place: number
  workId: Id | null
  row: Pick<ImportedRow, 'title' | 'series' | 'authors' | 'isbn'>
  /** The day on which this book was finished, and no other of its file. */
  loneDay: Day | null
  /** That day, also when others were finished on it; of a book without one, the day on which it was added. */
  moment: string | null
}

interface ToldBook extends ToldRow {
  names: string[]
  titles: string[]
  /** Without an article, a subtitle or the series of a volume; they may be those of another book as well. */
  shortTitles: string[]
  /** Those among them that tell one volume from all others, also where its author has more on that day. */
  volumeTitles: string[]
  /** Other volumes have its title before their own. */
  isNamedAsSeries: boolean
}

/**
 * Rows for which nothing stands on the shelves may tell of a book that an earlier file of the reader has put there.
 * They get its work, unless another row of this file has it already.
 */
export async function dedupeAcrossImports(db: Db, reader: Id, jobId: Id) {
  const told = await rows<ToldRow & { isEarlier: boolean }>(db, sql`
    with told as materialized (
      select job_id <> ${jobId} as "isEarlier", state, place, work_id as "workId", "row" - 'review' as "row",
        "row" #>> '{readings,-1,finishedOn}' as day,
        count(*) over (partition by job_id, "row" #>> '{readings,-1,finishedOn}') as "ofDay",
        exists (select from user_books where user_id = ${reader} and work_id = import_rows.work_id) as "isShelved"
      from import_rows join import_jobs on id = job_id
      where user_id = ${reader} and (state = 'added' or job_id = ${jobId} and state in ('found', 'review'))
    )
    select "isEarlier", place, "workId", "row", case "ofDay" when 1 then day end as "loneDay",
      coalesce(day, 'added ' || ("row" ->> 'addedOn')) as moment
    from told
    where "isShelved" = "isEarlier" and case when "isEarlier"
      then "workId" not in (select "workId" from told where not "isEarlier" and "workId" is not null)
      else state <> 'added' end`)
  const known = told.filter(row => row.isEarlier)
  if (!known.length || known.length === told.length) return
  const works = findRetold(await describe(db, told.filter(row => !row.isEarlier)), await describe(db, known))
  await db.execute(sql`
    update import_rows set work_id = retold.id
    from json_to_recordset(${JSON.stringify(works)}::json) as retold (place int, id uuid)
    where job_id = ${jobId} and import_rows.place = retold.place and state in ('found', 'review')`)
}

/** A title that more books have tells nothing, and comparing them all would hold up everybody else. */
const mostAlike = 50

/** What may be several books is none of them. */
function findRetold(books: ToldBook[], known: ToldBook[]): { place: number, id: Id }[] {
  const knownBy = new Map<string, ToldBook[]>()
  for (const book of known) {
    for (const mark of marksOf(book)) {
      const others = knownBy.get(mark)
      if (others) others.push(book)
      else knownBy.set(mark, [book])
    }
  }
  return books.flatMap(book => {
    const near = marksOf(book).map(mark => knownBy.get(mark) ?? []).filter(others => others.length <= mostAlike)
    const alike = near.flat().filter(other => isSameBook(book, other))
    const [id, another] = new Set(alike.flatMap(({ workId }) => workId ?? []))
    return id && !another ? [{ place: book.place, id }] : []
  })
}

/** Two rows of one book have at least one in common. */
const marksOf = ({ row, titles, shortTitles }: ToldBook) =>
  [...new Set([...row.isbn ? [row.isbn] : [], ...titles, ...shortTitles])]

/** Rows that are described without a pause for others. */
const step = 250

async function describe(db: Db, told: ToldRow[]): Promise<ToldBook[]> {
  const books: ToldBook[] = []
  for (let at = 0; at < told.length; at += step) {
    books.push(...await describeSome(db, told.slice(at, at + step)))
    await yieldToEventLoop()
  }
  return books
}

async function describeSome(db: Db, told: ToldRow[]): Promise<ToldBook[]> {
  const written = told.map(({ row }) => ({
    names: row.authors,
    titles: fullTitles(row),
    shortTitles: isPartOrCollection(row) ? [] : [row.title.replace(article, ''), ...shorterTitles(row.title, row.series)],
  }))
  const texts = [...new Set(written.flatMap(book => Object.values(book).flat()))]
  const keys = new Map((await searchKeys(db, texts)).map((key, at) => [texts[at], key]))
  const keysOf = (some: string[] = []) => some.flatMap(text => keys.get(text) || [])
  return told.map((book, at) => {
    const shortTitles = keysOf(written[at]?.shortTitles).map(normalizeTitle)
    const volumeNames = shortTitles.flatMap(nameOfVolume).map(plainTitle)
    const others = [...shortTitles, ...shortTitles.map(withVolume)].map(plainTitle)
    return {
      ...book,
      names: keysOf(written[at]?.names).map(normalizeName),
      titles: keysOf(written[at]?.titles).map(plainTitle),
      shortTitles: [...volumeNames, ...others],
      volumeTitles: [...volumeNames, ...others.filter(isVolume)],
      isNamedAsSeries: Boolean(book.row.series?.startsWith(book.row.title)),
    }
  })
}

/** The series may stand before the title or behind it, or in a field of its own. */
function fullTitles({ title, series = '' }: ToldRow['row']): string[] {
  const [name] = series.split(/,? *#/)
  return [withoutGenericSubtitle(title), ...name ? [`${name} ${title}`, `${title} ${name}`] : []]
}

const article = new RegExp(`^(${articlePattern}) `, 'i')
const dispensableArticle = new RegExp(`^(${articlePattern}) (?=\\S+ \\S+ \\S)`)

/** Wojna i pokój. But Potop I-III and Potop I i II are not Potop III and II. */
const and = 'and|und|en|et|y|e|i(?! (\\w+ )?[ivx\\d]+(?!\\S))'
const dispensableAnd = new RegExp(` (${and})(?= )`, 'g')

/** What is written in several ways, in one: Fast & Slow; Saga, Vol. 1; Volume One; (The) Picture of Dorian Gray */
const plainTitle = (key: string) => normalizeTitle(key).replace(dispensableArticle, '').replace(dispensableAnd, '')

/** Les Rois maudits, tome 1 : Le Roi de fer is also Le Roi de fer, ... */
const nameOfVolume = (title: string) => /^.* (?:volume|book) \d+ (.+)$/.exec(title)?.slice(1) ?? []

/** ... and Persepolis 1 is also Persepolis, tome 1. */
const withVolume = (title: string) => title.replace(/(?<!\b(volume|book)) (\d+|i{1,3})$/, ' volume $2')

function isSameBook(a: ToldBook, b: ToldBook): boolean {
  const isSameCopy = a.row.isbn !== null && a.row.isbn === b.row.isbn
  const isSameReading = a.loneDay !== null && a.loneDay === b.loneDay
  if (isAdapted(a) !== isAdapted(b)) return false
  if (isSameCopy && isSameReading) return true
  const isSameMoment = a.moment !== null && a.moment === b.moment
  const isShortFor = (short: ToldBook, long: ToldBook) => isSameCopy || (isSameReading && !short.isNamedAsSeries)
    ? share(short.titles, long.shortTitles)
    : isSameMoment && share(short.titles, long.volumeTitles)
  const hasTitle = share(a.titles, b.titles) || isShortFor(a, b) || isShortFor(b, a)
  return hasTitle && hasAuthor(a.names, b.names, isSameCopy)
}

/** Heartstopper: Volume One is also Tome 1 : Deux garçons. But a series may begin anew, with another first volume. */
const isVolume = (title: string) => / (volume|book) \d+$/.test(title)

const share = (some: string[], others: string[]) => some.some(each => others.includes(each))

/** The first author is the same, or all of them: an adaptation names its adapter first. Of one copy any is enough. */
function hasAuthor(some: string[], others: string[], isSameCopy: boolean): boolean {
  const isAmong = (name: string) => others.some(other => isSamePerson(name, other))
  if (isSameCopy) return some.some(isAmong)
  return isSamePerson(some[0], others[0]) || (some.length === others.length && some.every(isAmong))
}

/** One name may have more words: Octavia (E.) Butler. But Alexandre Dumas fils is the son. */
function isSamePerson(a = '', b = ''): boolean {
  if (a === b) return a !== ''
  const [short = [], long = []] = [a.split(' '), b.split(' ')].sort((one, other) => one.length - other.length)
  const more = long.filter(word => !short.includes(word))
  return short.filter(word => word.length > 1).length > 1 && more.length === long.length - short.length
    && !more.some(word => /^(jr|sr|junior|senior|fils|pere|ii+)$/.test(word))
}

/** Another book than the one that it is made of, whatever else they share. */
const isAdapted = ({ titles: [title = ''] }: ToldBook) =>
  /\b(graphic|graphique|grafi\w+|comics?|manga|anthology|companion|screenplay)\b| (stories|play)$/.test(title)

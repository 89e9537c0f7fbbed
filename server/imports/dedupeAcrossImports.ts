import { sql } from 'drizzle-orm'
import type { Day, Id } from '@contract/records'
import { searchKeys } from '../books/recognise'
import { normalizeName, normalizeTitle } from '../books/sameBook'
import { articlePattern } from '../books/titleWords'
import { rows, type Db } from '../db'
import type { ImportedRow } from '../db/schema'
import { isPartOrCollection, shorterTitles, withoutGenericSubtitle } from './findWorksForRows'

// Goodreads and StoryGraph often have different titles for the same book. Their files show more than a catalogue can:
// which copy was read, and on which day it was finished.

interface ComparedRow {
  place: number
  workId: Id | null
  row: Pick<ImportedRow, 'title' | 'series' | 'authors' | 'isbn'>
  /** The finish date, if no other book of the file has the same one. */
  uniqueFinishDay: Day | null
  /** The finish date, even if other books share it, or else "added" and the date on which the book was added. */
  finishOrAddedDay: string | null
}

interface ComparedBook extends ComparedRow {
  names: string[]
  titles: string[]
  /** Titles without article, subtitle or series. Other books may have them, too. */
  shortTitles: string[]
  /** Short titles that identify a volume, even if the reader finished several volumes on one day. */
  volumeTitles: string[]
  /** Whether the series name starts with the title. Other volumes may then have it before their own titles. */
  isNamedAsSeries: boolean
}

/** Matches rows that aren't in the library to books from earlier imports, unless another row has the same work. */
export async function dedupeAcrossImports(db: Db, reader: Id, jobId: Id) {
  const { newRows, earlierRows } = await loadComparedRows(db, reader, jobId)
  if (!earlierRows.length || !newRows.length) return
  const duplicates = findDuplicates(await describeRows(db, newRows), await describeRows(db, earlierRows))
  await db.execute(sql`
    update import_rows set work_id = duplicate.id
    from json_to_recordset(${JSON.stringify(duplicates)}::json) as duplicate (place int, id uuid)
    where job_id = ${jobId} and import_rows.place = duplicate.place and state in ('found', 'review')`)
}

async function loadComparedRows(db: Db, reader: Id, jobId: Id) {
  const finishDay = sql`"row" #>> '{readings,-1,finishedOn}'`
  const isNewBook = sql`not "isEarlier" and not "isInLibrary" and state <> 'added'`
  const isOnlyInEarlierImport = sql`"isEarlier" and "isInLibrary" and "workId" not in (select "workId" from job_works)`
  const comparedRows = await rows<ComparedRow & { isEarlier: boolean }>(db, sql`
    with candidates as materialized (
      select job_id <> ${jobId} as "isEarlier", state, place, work_id as "workId", "row" - 'review' as "row",
        ${finishDay} as "finishDay", count(*) over (partition by job_id, ${finishDay}) as "booksOfDay",
        exists (select from user_books where user_id = ${reader} and work_id = import_rows.work_id) as "isInLibrary"
      from import_rows join import_jobs on id = job_id
      where user_id = ${reader} and (state = 'added' or job_id = ${jobId} and state in ('found', 'review'))
    ), job_works as (select "workId" from candidates where not "isEarlier" and "workId" is not null)
    select "isEarlier", place, "workId", "row", case "booksOfDay" when 1 then "finishDay" end as "uniqueFinishDay",
      coalesce("finishDay", 'added ' || ("row" ->> 'addedOn')) as "finishOrAddedDay"
    from candidates where (${isNewBook}) or (${isOnlyInEarlierImport})`)
  const earlierRows = comparedRows.filter(row => row.isEarlier)
    .map(comparedRow => ({ ...comparedRow, row: rejoinSeries(comparedRow.row) }))
  return { earlierRows, newRows: comparedRows.filter(row => !row.isEarlier) }
}

/**
 * Earlier versions cut `The Court (Harbour (2011), #1)` at its last bracket. This restores the title `The Court` and
 * its series.
 */
function rejoinSeries(row: ComparedRow['row']): ComparedRow['row'] {
  const [, title, seriesStart] = /^(.+) \(([^()]+)$/.exec(row.title) ?? []
  const wasCut = title !== undefined && row.series?.includes(')')
  return wasCut ? { ...row, title, series: `${seriesStart} (${row.series}` } : row
}

/** Titles shared by more books than this are ignored. Comparing all of these books would block other requests. */
const maxBooksPerKey = 50

/** Finds the works of new books that were imported before. Books that could be several works are left out. */
function findDuplicates(newBooks: ComparedBook[], earlierBooks: ComparedBook[]): { place: number, id: Id }[] {
  const earlierBooksByKey = groupByLookupKey(earlierBooks)
  return newBooks.flatMap(newBook => {
    const candidatesByKey = lookupKeys(newBook).map(key => earlierBooksByKey.get(key) ?? [])
    const candidates = candidatesByKey.filter(booksWithKey => booksWithKey.length <= maxBooksPerKey).flat()
    const sameBooks = candidates.filter(candidate => isSameBook(newBook, candidate))
    const [onlyWorkId, ...otherWorkIds] = new Set(sameBooks.flatMap(({ workId }) => workId ?? []))
    return onlyWorkId && !otherWorkIds.length ? [{ place: newBook.place, id: onlyWorkId }] : []
  })
}

function groupByLookupKey(books: ComparedBook[]): Map<string, ComparedBook[]> {
  const booksByKey = new Map<string, ComparedBook[]>()
  for (const book of books) {
    for (const key of lookupKeys(book)) {
      const booksWithKey = booksByKey.get(key)
      if (booksWithKey) booksWithKey.push(book)
      else booksByKey.set(key, [book])
    }
  }
  return booksByKey
}

/** Two rows of the same book share at least one of these keys. */
const lookupKeys = ({ row, titles, shortTitles }: ComparedBook) =>
  [...new Set([...row.isbn ? [row.isbn] : [], ...titles, ...shortTitles])]

/** Rows that are described with one query. A query for all of them would block other requests. */
const batchSize = 250

async function describeRows(db: Db, comparedRows: ComparedRow[]): Promise<ComparedBook[]> {
  const books: ComparedBook[] = []
  for (let start = 0; start < comparedRows.length; start += batchSize) {
    books.push(...await describeBatch(db, comparedRows.slice(start, start + batchSize)))
  }
  return books
}

async function describeBatch(db: Db, comparedRows: ComparedRow[]): Promise<ComparedBook[]> {
  const rowsWithTexts = comparedRows.map(comparedRow => ({ comparedRow, ...namesAndTitles(comparedRow.row) }))
  const allTexts = rowsWithTexts.flatMap(({ names, titles, shortTitles }) => [...names, ...titles, ...shortTitles])
  const uniqueTexts = [...new Set(allTexts)]
  const keysOfUniqueTexts = await searchKeys(db, uniqueTexts)
  const keysByText = new Map(uniqueTexts.map((text, index) => [text, keysOfUniqueTexts[index]]))
  const toSearchKeys = (texts: string[]) => texts.flatMap(text => keysByText.get(text) || [])

  return rowsWithTexts.map(({ comparedRow, names, titles, shortTitles }) => ({
    ...comparedRow,
    names: toSearchKeys(names).map(normalizeName),
    titles: toSearchKeys(titles).map(comparableTitle),
    ...describeShortTitles(toSearchKeys(shortTitles).map(normalizeTitle)),
    isNamedAsSeries: Boolean(comparedRow.row.series?.startsWith(comparedRow.row.title)),
  }))
}

function describeShortTitles(titles: string[]): Pick<ComparedBook, 'shortTitles' | 'volumeTitles'> {
  const volumeNames = titles.flatMap(nameOfVolume).map(comparableTitle)
  const otherTitles = [...titles, ...titles.map(withVolume)].map(comparableTitle)
  return {
    shortTitles: [...volumeNames, ...otherTitles],
    volumeTitles: [...volumeNames, ...otherTitles.filter(isVolumeTitle)],
  }
}

const namesAndTitles = (row: ComparedRow['row']) => ({
  names: row.authors,
  titles: fullTitles(row),
  shortTitles: isPartOrCollection(row) ? [] : [row.title.replace(article, ''), ...shorterTitles(row.title, row.series)],
})

/** Includes titles with the series before or after them, as the other service may write them. */
function fullTitles({ title, series = '' }: ComparedRow['row']): string[] {
  const [seriesName] = series.split(/,? *#/)
  const titlesWithSeries = seriesName ? [`${seriesName} ${title}`, `${title} ${seriesName}`] : []
  return [withoutGenericSubtitle(title), ...titlesWithSeries]
}

const article = new RegExp(`^(${articlePattern}) `, 'i')
const dispensableArticle = new RegExp(`^(${articlePattern}) (?=\\S+ \\S+ \\S)`)

/** Words for "and". The Polish "i" may also be a volume number: Wojna i pokój, but Potop I-III */
const and = 'and|und|en|et|y|e|i(?! (\\w+ )?[ivx\\d]+(?!\\S))'
const dispensableAnd = new RegExp(` (${and})(?= )`, 'g')

/** Unifies spellings: The Picture of Dorian Gray → Picture of Dorian Gray; Fast & Slow = Fast and Slow */
const comparableTitle = (key: string) => normalizeTitle(key).replace(dispensableArticle, '').replace(dispensableAnd, '')

/** Les Rois maudits volume 1 Le Roi de fer → Le Roi de fer */
const nameOfVolume = (title: string) => /^.* (?:volume|book) \d+ (.+)$/.exec(title)?.slice(1) ?? []

/** Persepolis 1 → Persepolis volume 1 */
const withVolume = (title: string) => title.replace(/(?<!\b(volume|book)) (\d+|i{1,3})$/, ' volume $2')

function isSameBook(a: ComparedBook, b: ComparedBook): boolean {
  if (isAdaptation(a) !== isAdaptation(b)) return false
  if (isSameCopy(a, b) && isSameReading(a, b)) return true
  const hasSameTitle = haveCommon(a.titles, b.titles) || hasShortTitleOf(a, b) || hasShortTitleOf(b, a)
  return hasSameTitle && hasSameAuthor(a.names, b.names, isSameCopy(a, b))
}

const isSameCopy = (a: ComparedBook, b: ComparedBook) => a.row.isbn !== null && a.row.isbn === b.row.isbn
const isSameReading = (a: ComparedBook, b: ComparedBook) =>
  a.uniqueFinishDay !== null && a.uniqueFinishDay === b.uniqueFinishDay

function hasShortTitleOf(book: ComparedBook, longTitledBook: ComparedBook): boolean {
  const mayDropSubtitle = isSameCopy(book, longTitledBook)
    || (isSameReading(book, longTitledBook) && !book.isNamedAsSeries)
  if (mayDropSubtitle) return haveCommon(book.titles, longTitledBook.shortTitles)
  const hasSameDate = book.finishOrAddedDay !== null && book.finishOrAddedDay === longTitledBook.finishOrAddedDay
  return hasSameDate && haveCommon(book.titles, longTitledBook.volumeTitles)
}

/** Matches Heartstopper: Volume One. A relaunched series reuses the numbers, so the dates must match as well. */
const isVolumeTitle = (title: string) => / (volume|book) \d+$/.test(title)

const haveCommon = (texts: string[], otherTexts: string[]) => texts.some(text => otherTexts.includes(text))

/** The first author or all must match, since adaptations list the adapter first. With the same ISBN, one is enough. */
function hasSameAuthor(names: string[], otherNames: string[], isSameCopy: boolean): boolean {
  const isAmongOthers = (name: string) => otherNames.some(other => isSamePerson(name, other))
  if (isSameCopy) return names.some(isAmongOthers)
  return isSamePerson(names[0], otherNames[0]) || (names.length === otherNames.length && names.every(isAmongOthers))
}

/** One name may have more words, as in Octavia (E.) Butler. But Alexandre Dumas fils is another person, the son. */
function isSamePerson(a = '', b = ''): boolean {
  if (a === b) return a !== ''
  const names = [a.split(' '), b.split(' ')]
  const [shorterName = [], longerName = []] = names.sort((name, otherName) => name.length - otherName.length)
  const extraWords = longerName.filter(word => !shorterName.includes(word))
  const includesShorterName = extraWords.length === longerName.length - shorterName.length
  const hasFullName = shorterName.filter(word => word.length > 1).length > 1
  const isRelative = extraWords.some(word => /^(jr|sr|junior|senior|fils|pere|ii+)$/.test(word))
  return hasFullName && includesShorterName && !isRelative
}

/** An adaptation is never the same book as its original, even if they share an ISBN or a date. */
const isAdaptation = ({ titles: [title = ''] }: ComparedBook) =>
  /\b(graphic|graphique|grafi\w+|comics?|manga|anthology|companion|screenplay)\b| (stories|play)$/.test(title)

import { sql, type SQL } from 'drizzle-orm'
import { coverColorName, generatedCoverColour } from '@contract/colours'
import type { CoverColour, Format, Genre, MainGenre } from '@contract/keys'
import type { Colour, Day, Id } from '@contract/records'
import { isNight } from '../badges/timesOfDay'
import { queryJsonList, rows, type Db } from '../db'
import { userBooks, works } from '../db/schema'
import { finishedConditions } from '../figures'
import { bookFormat, coverJoins, coverTint, daysTaken, isShareable, mainGenre } from '../records/bookRecords'
import { jsonObject } from '../records/jsonObject'

export interface Period {
  from: Day
  to: Day
}

export interface BookTitle {
  title: string
  /** The languages of the title. Empty if unknown. */
  languages: string[]
}

/** A finished book, with everything that decides which slots of a board it fits. */
export interface BoardBook extends BookTitle {
  id: Id
  finishedOn: Day
  days: number | null
  /** 0 if unknown. */
  pages: number
  format: Format
  genre: MainGenre
  genres: Genre[]
  firstPublished: number | null
  coverColour: CoverColour
  isReread: boolean
  /** Whether any reading of the work was ever on the TBR. */
  wasOnTbr: boolean
  isFriendTip: boolean
  isNightRead: boolean
  /** Whether this is the reader's first finished book by its first author. */
  isNewAuthor: boolean
  isPrivate: boolean
}

/** A book as the database returns it, with the colour that the reader chose, or else that of the cover image. */
type StoredBook = Omit<BoardBook, 'coverColour'> & { coverColour: Colour | null }

const languagesWithThisTitle = sql`array(select key from jsonb_each_text(works.titles) where value = user_books.title)`
const onlyLanguage = sql`case when cardinality(works.languages) = 1 then works.languages end`
const titleLanguages = sql`${languagesWithThisTitle} || ${onlyLanguage}`

const wasOnTbr = sql`exists (
  select from user_books reading
  where reading.user_id = user_books.user_id and reading.work_id = user_books.work_id and reading.tbr_on is not null)`

const isFriendTip = (reader: Id) => sql`user_books.work_id in (
  select recommendations.work_id from recommendations where recommendations.to_id = ${reader})`

const isNightRead = sql`exists (select from reading_log where reading_log.user_book_id = user_books.id and ${isNight})`

/** Finds the first books of all authors at once, which is much faster than a subquery for each book. */
function isNewAuthor(reader: Id, periods: readonly Period[]): SQL {
  const isFinished = finishedConditions({ reader }, {})
  const authorsOfPeriods = sql`select first_author from user_books where ${isFinished} and ${finishedIn(periods)}`
  const firstBookOfEachAuthor = sql`
    select distinct on (first_author) id from user_books where ${isFinished} and first_author in (${authorsOfPeriods})
    order by first_author, finished_on nulls first, id`
  return sql`user_books.id in (${firstBookOfEachAuthor})`
}

function finishedIn(periods: readonly Period[]): SQL {
  const conditions = periods.map(({ from, to }) => sql`user_books.finished_on between ${from} and ${to}`)
  return conditions.length ? sql`(${sql.join(conditions, sql` or `)})` : sql`false`
}

/**
 * The books finished in these periods, newest first. Facts that only the squares of bingo cards need are looked up only
 * for books finished in `bingoPeriods`, and are false for all others.
 */
export async function loadBoardBooks(
  db: Db, reader: Id, periods: readonly Period[], bingoPeriods: readonly Period[],
): Promise<BoardBook[]> {
  if (!periods.length) return []
  const onlyForBingo = (fact: SQL) => sql`case when ${finishedIn(bingoPeriods)} then ${fact} else false end`
  const bookWithFacts = jsonObject<StoredBook>({
    id: userBooks.id,
    title: userBooks.title,
    languages: titleLanguages,
    finishedOn: userBooks.finishedOn,
    days: daysTaken,
    pages: sql`coalesce(user_books.total_pages, 0)`,
    format: bookFormat,
    genre: mainGenre,
    genres: works.genres,
    firstPublished: works.firstPublished,
    coverColour: sql`coalesce(user_books.cover_color, ${coverTint})`,
    isReread: sql`user_books.reread_index > 0`,
    isPrivate: sql`not ${isShareable}`,
    wasOnTbr: onlyForBingo(wasOnTbr),
    isFriendTip: onlyForBingo(isFriendTip(reader)),
    isNightRead: onlyForBingo(isNightRead),
    isNewAuthor: onlyForBingo(isNewAuthor(reader, bingoPeriods)),
  })
  const books = await queryJsonList<StoredBook>(db, sql`
    select ${bookWithFacts} as record
    from user_books join works on works.id = user_books.work_id ${coverJoins(reader)}
    where ${finishedConditions({ reader }, {})} and ${finishedIn(periods)}
    order by user_books.finished_on desc, user_books.id`)
  return books.parse().map(book => ({ ...book, coverColour: toCoverColour(book.coverColour, book.title) }))
}

/** The titles on the reader's TBR, with the ids of their works. */
export function loadTbrTitles(db: Db, reader: Id): Promise<(BookTitle & { workId: Id })[]> {
  return rows(db, sql`
    select work_id as "workId", user_books.title, ${titleLanguages} as languages
    from user_books join works on works.id = user_books.work_id
    where user_books.user_id = ${reader} and user_books.status = 'tbr'`)
}

/** A book without a cover image has the colour of the cover that is generated for its title. */
function toCoverColour(colour: Colour | null, title: string): CoverColour {
  return coverColorName(colour) ?? coverColorName(generatedCoverColour(title)) ?? 'white'
}

import { sql } from 'drizzle-orm'
import type { CompareSide, GenreComparison, Id, Person, StatsComparison } from '@contract/records'
import type { Comparison } from '@contract/requests/stats'
import { firstRow, type Db } from '../db'
import { users } from '../db/schema'
import {
  limitToPeriod, limitToYear, loadFinishedBooks, genreOrder, genreShares, countMinutesRead, perMonth, loadTbrBooks,
  sumOfPages, type FigureFilter, type FinishedBook, type FigureScope,
} from '../figures'
import { requireFound } from '../http/errors'
import { personRecord } from '../records/personRecord'
import { isFriend, seesProgress, seesShelf } from '../visibility'
import { average, totalsOf } from './periods'

interface Side {
  record: CompareSide
  books: FinishedBook[]
}

/** Compares a year of the reader with another year, a period, a friend's year or the books put on the TBR that year. */
export async function loadComparison(
  db: Db, reader: Id, { a, b, today, ...filter }: Comparison,
): Promise<StatsComparison> {
  const [left, right] = await loadSides(db, reader, a, b, filter)
  const genres = compareGenres(left, right)
  const hasCurrentYear = [left, right].some(({ record }) => record.year === Number(today.slice(0, 4)))
  return {
    a: left.record,
    b: right.record,
    genres,
    biggest: biggestDifference(genres),
    runningMonth: hasCurrentYear ? Number(today.slice(5, 7)) : null,
  }
}

async function loadSides(
  db: Db, reader: Id, ownYear: Comparison['a'], other: Comparison['b'], filter: FigureFilter,
): Promise<[Side, Side]> {
  if (other.kind === 'tbr') return loadTbrAndReadSides(db, reader, other.value, filter)
  const ownSide = await loadYearSide(db, { reader }, ownYear.value, filter)
  switch (other.kind) {
    case 'year': return [ownSide, await loadYearSide(db, { reader }, other.value, filter)]
    case 'period': return [ownSide, await loadPeriodSide(db, reader, other.value, filter)]
    case 'friend': return [ownSide, await loadFriendSide(db, reader, other.value, ownYear.value, filter)]
  }
}

async function loadTbrAndReadSides(db: Db, reader: Id, year: number, filter: FigureFilter): Promise<[Side, Side]> {
  const { record, books } = await loadYearSide(db, { reader }, year, filter)
  const readSide: Side = { record: { ...record, kind: 'read' }, books }
  return [await loadTbrSide(db, reader, year, filter), readSide]
}

const noDetails = { year: null, from: null, to: null, user: null, perMonth: null }

async function loadBooksAndTotals(db: Db, scope: FigureScope, filter: FigureFilter) {
  const books = await loadFinishedBooks(db, scope, filter)
  const minutes = await countMinutesRead(db, scope, filter)
  const avgRating = average(books.flatMap(book => book.rating ?? []))
  return { books, totals: { ...totalsOf(books, minutes), avgRating } }
}

async function loadYearSide(db: Db, scope: FigureScope, year: number, filter: FigureFilter): Promise<Side> {
  const { books, totals } = await loadBooksAndTotals(db, scope, limitToYear(filter, year))
  return { record: { kind: 'year', ...noDetails, year, perMonth: perMonth(books), totals }, books }
}

async function loadPeriodSide(
  db: Db, reader: Id, period: { from: string, to: string }, filter: FigureFilter,
): Promise<Side> {
  const { books, totals } = await loadBooksAndTotals(db, { reader }, limitToPeriod(filter, period.from, period.to))
  return { record: { kind: 'period', ...noDetails, ...period, totals }, books }
}

/** The year of a friend, with only what friends may see. Throws `not_found` for anybody who isn't a friend. */
async function loadFriendSide(db: Db, reader: Id, username: string, year: number, filter: FigureFilter): Promise<Side> {
  const friend = requireFound(await firstRow<{ user: Person, showsHours: boolean }>(db, sql`
    select ${personRecord} as user, ${seesProgress(reader)} as "showsHours"
    from users join reader_settings on reader_settings.user_id = users.id
    where users.username = ${username} and ${isFriend(reader, users.id)} and ${seesShelf(reader, 'read')}`))
  const { record, books } = await loadYearSide(db, { reader: friend.user.id, viewer: reader }, year, filter)
  const totals = friend.showsHours ? record.totals : { ...record.totals, hours: null }
  return { record: { ...record, kind: 'friend', user: friend.user, totals }, books }
}

/** The books that the reader put on the TBR in a year, whatever their status is now. */
async function loadTbrSide(db: Db, reader: Id, year: number, filter: FigureFilter): Promise<Side> {
  const books = await loadTbrBooks(db, reader, limitToYear(filter, year))
  const totals = { books: books.length, pages: sumOfPages(books), hours: null, avgRating: null }
  return { record: { kind: 'tbr', ...noDetails, year, totals }, books }
}

/** The genres of both sides, sorted by the larger of their two shares. */
function compareGenres(a: Side, b: Side): GenreComparison[] {
  const percentByGenre = ({ books }: Side) => new Map(genreShares(books).map(share => [share.key, share.percent]))
  const [percentsOfA, percentsOfB] = [percentByGenre(a), percentByGenre(b)]
  const largerShare = (genre: GenreComparison) => Math.max(genre.a, genre.b)
  return genreOrder
    .filter(genre => percentsOfA.has(genre) || percentsOfB.has(genre))
    .map(genre => ({ genre, a: percentsOfA.get(genre) ?? 0, b: percentsOfB.get(genre) ?? 0 }))
    .sort((one, other) => largerShare(other) - largerShare(one))
}

function biggestDifference(genres: readonly GenreComparison[]): GenreComparison | null {
  const difference = ({ a, b }: GenreComparison) => Math.abs(a - b)
  const [biggest] = genres.toSorted((one, other) => difference(other) - difference(one))
  return biggest && difference(biggest) ? biggest : null
}

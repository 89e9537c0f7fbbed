import { sql } from 'drizzle-orm'
import type { CompareSide, GenreComparison, Id, Person, StatsComparison } from '@contract/records'
import type { Comparison } from '@contract/requests/stats'
import { firstRow, type Db } from '../db'
import { users } from '../db/schema'
import {
  limitToPeriod, limitToYear, finishedBooks, genreOrder, genreShares, minutesRead, perMonth, tbrBooks,
  sumOfPages, toHours,
  type FigureFilter, type FinishedBook, type FigureScope,
} from '../figures'
import { requireFound } from '../http/errors'
import { personRecord } from '../records/personRecord'
import { isFriend, seesProgress, seesShelf } from '../visibility'
import { average } from './periods'

interface Side {
  side: CompareSide
  books: FinishedBook[]
}

/** Compares a year of the reader with another year, a period, a friend's year or the books put on the TBR that year. */
export async function compare(db: Db, reader: Id, { a, b, today, ...filter }: Comparison): Promise<StatsComparison> {
  const sides = await loadSides(db, reader, a, b, filter)
  const genres = compareGenres(...sides)
  const hasCurrentYear = sides.some(({ side }) => side.year === Number(today.slice(0, 4)))
  return {
    a: sides[0].side,
    b: sides[1].side,
    genres,
    biggest: biggestDifference(genres),
    runningMonth: hasCurrentYear ? Number(today.slice(5, 7)) : null,
  }
}

async function loadSides(
  db: Db, reader: Id, a: Comparison['a'], b: Comparison['b'], filter: FigureFilter,
): Promise<[Side, Side]> {
  const year = b.kind === 'tbr' ? b.value : a.value
  const ownYear = await yearSide(db, { reader }, year, filter)
  switch (b.kind) {
    case 'tbr': return [await tbrSide(db, reader, year, filter), withKind(ownYear, 'read')]
    case 'friend': return [ownYear, await friendSide(db, reader, b.value, year, filter)]
    case 'period': return [ownYear, await periodSide(db, reader, b.value, filter)]
    case 'year': return [ownYear, await yearSide(db, { reader }, b.value, filter)]
  }
}

const withKind = ({ side, books }: Side, kind: CompareSide['kind']): Side => ({ side: { ...side, kind }, books })

async function loadSide(db: Db, scope: FigureScope, filter: FigureFilter): Promise<Side> {
  const books = await finishedBooks(db, scope, filter)
  return {
    books,
    side: {
      kind: 'year', year: null, from: null, to: null, user: null, perMonth: null,
      totals: {
        books: books.length,
        pages: sumOfPages(books),
        hours: toHours(await minutesRead(db, scope, filter)),
        avgRating: average(books.flatMap(book => book.rating ?? [])),
      },
    },
  }
}

async function yearSide(db: Db, scope: FigureScope, year: number, filter: FigureFilter): Promise<Side> {
  const { side, books } = await loadSide(db, scope, limitToYear(filter, year))
  return { side: { ...side, year, perMonth: perMonth(books) }, books }
}

async function periodSide(
  db: Db, reader: Id, period: { from: string, to: string }, filter: FigureFilter,
): Promise<Side> {
  const { side, books } = await loadSide(db, { reader }, limitToPeriod(filter, period.from, period.to))
  return { side: { ...side, kind: 'period', ...period }, books }
}

/** The year of a friend, with only what friends may see. Throws `not_found` for anybody who isn't a friend. */
async function friendSide(db: Db, reader: Id, username: string, year: number, filter: FigureFilter): Promise<Side> {
  const friend = requireFound(await firstRow<{ user: Person, showsHours: boolean }>(db, sql`
    select ${personRecord} as user, ${seesProgress(reader)} as "showsHours"
    from users join reader_settings on reader_settings.user_id = users.id
    where users.username = ${username} and ${isFriend(reader, users.id)} and ${seesShelf(reader, 'read')}`))
  const { side, books } = await yearSide(db, { reader: friend.user.id, viewer: reader }, year, filter)
  const totals = friend.showsHours ? side.totals : { ...side.totals, hours: null }
  return { side: { ...side, kind: 'friend', user: friend.user, totals }, books }
}

/** The books that the reader put on the TBR in a year, whatever their status is now. */
async function tbrSide(db: Db, reader: Id, year: number, filter: FigureFilter): Promise<Side> {
  const books = await tbrBooks(db, reader, limitToYear(filter, year))
  return {
    books,
    side: {
      kind: 'tbr', year, from: null, to: null, user: null, perMonth: null,
      totals: { books: books.length, pages: sumOfPages(books), hours: null, avgRating: null },
    },
  }
}

/** The genres of both sides, sorted by the larger of their two shares. */
function compareGenres(a: Side, b: Side): GenreComparison[] {
  const percentByGenre = ({ books }: Side) => new Map(genreShares(books).map(share => [share.key, share.percent]))
  const [percentsA, percentsB] = [percentByGenre(a), percentByGenre(b)]
  return genreOrder
    .map(genre => ({ genre, a: percentsA.get(genre) ?? 0, b: percentsB.get(genre) ?? 0 }))
    .filter(({ genre }) => percentsA.has(genre) || percentsB.has(genre))
    .sort((one, other) => Math.max(other.a, other.b) - Math.max(one.a, one.b))
}

function biggestDifference(genres: readonly GenreComparison[]): GenreComparison | null {
  const difference = ({ a, b }: GenreComparison) => Math.abs(a - b)
  const [biggest] = genres.toSorted((one, other) => difference(other) - difference(one))
  return biggest && difference(biggest) ? biggest : null
}

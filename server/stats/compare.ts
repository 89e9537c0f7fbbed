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

/** The reader's year beside another year, a period, a friend's year, or the pile of that year. */
export async function compare(db: Db, reader: Id, { a, b, today, ...filter }: Comparison): Promise<StatsComparison> {
  const year = b.kind === 'tbr' ? b.value : a.value
  const own = await ofYear(db, { reader }, year, filter)
  const sides = b.kind === 'tbr' ? [await ofPile(db, reader, year, filter), named(own, 'read')] as const
    : b.kind === 'friend' ? [own, await ofFriend(db, reader, b.value, year, filter)] as const
      : b.kind === 'period' ? [own, await ofPeriod(db, reader, b.value, filter)] as const
        : [own, await ofYear(db, { reader }, b.value, filter)] as const

  const genres = compareGenres(...sides)
  const running = sides.some(({ side }) => side.year === Number(today.slice(0, 4)))
  return {
    a: sides[0].side,
    b: sides[1].side,
    genres,
    biggest: biggestDifference(genres),
    runningMonth: running ? Number(today.slice(5, 7)) : null,
  }
}

const named = ({ side, books }: Side, kind: CompareSide['kind']): Side => ({ side: { ...side, kind }, books })

async function figures(db: Db, whose: FigureScope, filter: FigureFilter): Promise<Side> {
  const books = await finishedBooks(db, whose, filter)
  return {
    books,
    side: {
      kind: 'year', year: null, from: null, to: null, user: null, perMonth: null,
      totals: {
        books: books.length,
        pages: sumOfPages(books),
        hours: toHours(await minutesRead(db, whose, filter)),
        avgRating: average(books.flatMap(book => book.rating ?? [])),
      },
    },
  }
}

async function ofYear(db: Db, whose: FigureScope, year: number, filter: FigureFilter): Promise<Side> {
  const { side, books } = await figures(db, whose, limitToYear(filter, year))
  return { side: { ...side, year, perMonth: perMonth(books) }, books }
}

async function ofPeriod(db: Db, reader: Id, period: { from: string, to: string }, filter: FigureFilter): Promise<Side> {
  const { side, books } = await figures(db, { reader }, limitToPeriod(filter, period.from, period.to))
  return { side: { ...side, kind: 'period', ...period }, books }
}

/** Only what the friend lets friends see, and nobody else's year at all. */
async function ofFriend(db: Db, reader: Id, username: string, year: number, filter: FigureFilter): Promise<Side> {
  const friend = requireFound(await firstRow<{ user: Person, showsHours: boolean }>(db, sql`
    select ${personRecord} as user, ${seesProgress(reader)} as "showsHours"
    from users join reader_settings on reader_settings.user_id = users.id
    where users.username = ${username} and ${isFriend(reader, users.id)} and ${seesShelf(reader, 'read')}`))
  const { side, books } = await ofYear(db, { reader: friend.user.id, viewer: reader }, year, filter)
  const totals = friend.showsHours ? side.totals : { ...side.totals, hours: null }
  return { side: { ...side, kind: 'friend', user: friend.user, totals }, books }
}

/** What the reader put on the pile in a year, whatever became of it. */
async function ofPile(db: Db, reader: Id, year: number, filter: FigureFilter): Promise<Side> {
  const books = await tbrBooks(db, reader, limitToYear(filter, year))
  return {
    books,
    side: {
      kind: 'tbr', year, from: null, to: null, user: null, perMonth: null,
      totals: { books: books.length, pages: sumOfPages(books), hours: null, avgRating: null },
    },
  }
}

/** The genres of both sides, by the larger share of the two. */
function compareGenres(a: Side, b: Side): GenreComparison[] {
  const [ofA, ofB] = [a, b].map(({ books }) => new Map(genreShares(books).map(share => [share.key, share.percent])))
  return genreOrder
    .map(genre => ({ genre, a: ofA?.get(genre) ?? 0, b: ofB?.get(genre) ?? 0 }))
    .filter(({ genre }) => ofA?.has(genre) || ofB?.has(genre))
    .sort((one, other) => Math.max(other.a, other.b) - Math.max(one.a, one.b))
}

function biggestDifference(genres: readonly GenreComparison[]): GenreComparison | null {
  const difference = ({ a, b }: GenreComparison) => Math.abs(a - b)
  const [biggest] = genres.toSorted((one, other) => difference(other) - difference(one))
  return biggest && difference(biggest) ? biggest : null
}

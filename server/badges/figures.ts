/*
 * Gathers the numbers that a reader's badges are earned by. `badgeFigures` merges the results of
 * four private functions with the longest streak and the hours read, and splits off two counts
 * that serve only as facts. Three of the functions each run one SQL query, whose column aliases
 * become the keys of the result, so an alias has to match its key in `Figures` exactly. The fourth
 * derives its counts from the standings of challenges.
 */
import { sql } from 'drizzle-orm'
import type { ChallengeKind } from '@contract/keys'
import type { Id } from '@contract/records'
import { standings } from '../challenges/standing'
import { storedChallenges } from '../challenges/stored'
import { readingDays } from '../days'
import { firstRow } from '../db'
import type { Db } from '../db'
import { readingLog, userBooks, works } from '../db/schema'
import { finished, minutesRead } from '../figures'
import { found } from '../http/errors'
import { daysTaken, pageTotal } from '../records/books'
import type { BadgeKey, Figures } from './catalogue'
import { isEarly, isNight } from './hours'

/** What a badge tells besides the figure that earns it. */
export type Facts = Pick<Figures, 'hours' | 'genres'>

export interface BadgeFigures {
  figures: Figures
  facts: Facts
}

/** All that a reader's badges are earned by, as it stands now. */
export async function badgeFigures(db: Db, reader: Id): Promise<BadgeFigures> {
  // `booksWithGenre` and `timedSessions` are taken out first, so that the spreads below add only
  // badge figures.
  const { booksWithGenre, ...books } = await bookFigures(db, reader)
  const { timedSessions, ...log } = await logFigures(db, reader)
  // Only whole hours count: 119 minutes give 1. In `facts` the same keys mean something else:
  // `hours` holds the number of timed sessions, and `genres` the finished books that have a genre.
  return {
    figures: {
      ...books,
      ...log,
      ...await otherFigures(db, reader),
      ...await boardFigures(db, reader),
      streak: (await readingDays(db, reader)).longestStreak(),
      hours: Math.floor(await minutesRead(db, { reader }) / 60),
    },
    facts: { hours: timedSessions, genres: booksWithGenre },
  }
}

type Some<Key extends BadgeKey> = Pick<Figures, Key>

type BookFigures = Some<'books' | 'pages' | 'genres' | 'audiobook' | 'rereader' | 'speed_reader' | 'book_boss'
  | 'cozy_book' | 'fantasy_book' | 'classic_book'> & { booksWithGenre: number }

async function bookFigures(db: Db, reader: Id): Promise<BookFigures> {
  // Without a `group by` there is one row even for a reader with no finished books, and `coalesce`
  // turns the empty page sum into 0. Genre variety looks at the first genre only: books starting
  // with fantasy, fantasy and none give `genres` 1 and `booksWithGenre` 2. The last three counts
  // search the whole genre list instead. One book can add to several columns.
  return found(await firstRow<BookFigures>(db, sql`
    select count(*)::int as books,
      coalesce(sum(${pageTotal}), 0)::int as pages,
      count(distinct ${works.genres}[1])::int as genres,
      count(${works.genres}[1])::int as "booksWithGenre",
      count(*) filter (where ${userBooks.format} = 'audio')::int as audiobook,
      count(*) filter (where ${userBooks.rereadIndex} > 0)::int as rereader,
      count(*) filter (where ${daysTaken} <= 2)::int as speed_reader,
      count(*) filter (where ${pageTotal} >= 500)::int as book_boss,
      count(*) filter (where 'cozy_fantasy' = any(${works.genres}))::int as cozy_book,
      count(*) filter (where 'fantasy' = any(${works.genres}))::int as fantasy_book,
      count(*) filter (where 'classics' = any(${works.genres}))::int as classic_book
    from ${userBooks} join ${works} on ${works.id} = ${userBooks.workId} where ${finished({ reader }, {})}`))
}

type LogFigures = Some<'night_owl' | 'early_bird' | 'marathon' | 'weekend_warrior'> & { timedSessions: number }

/**
 * 10,800 seconds; a timed session of exactly three hours counts.
 */
const marathonSeconds = 3 * 60 * 60

async function logFigures(db: Db, reader: Id): Promise<LogFigures> {
  // `users` is joined because `isNight` and `isEarly` read its time zone. The weekend figure is 0
  // or 1, however many weekends match: it needs an entry on a Saturday and one on the day after,
  // timed or not.
  return found(await firstRow<LogFigures>(db, sql`
    select count(*) filter (where timed)::int as "timedSessions",
      count(*) filter (where ${isNight})::int as night_owl,
      count(*) filter (where ${isEarly})::int as early_bird,
      count(*) filter (where timed and seconds >= ${marathonSeconds})::int as marathon,
      exists (
        select from reading_log saturday join reading_log sunday on sunday.user_id = saturday.user_id
          and sunday.day = saturday.day + 1
        where saturday.user_id = ${reader} and extract(isodow from saturday.day) = 6)::int as weekend_warrior
    from ${readingLog} join users on users.id = ${readingLog.userId} where ${readingLog.userId} = ${reader}`))
}

type OtherFigures = Some<'reviews' | 'brave_dnf' | 'scanner' | 'goal_reached' | 'buddy' | 'club_founder'>

async function otherFigures(db: Db, reader: Id): Promise<OtherFigures> {
  // Each figure is a subquery of its own, so joins in one can't multiply the rows of another. A
  // year's goal of 12 is reached with 12 read books finished from 1 January to 31 December;
  // undated ones don't count. A buddy read counts once somebody else has joined too.
  return found(await firstRow<OtherFigures>(db, sql`select
    (select count(*)::int from reviews join user_books on user_books.id = user_book_id where user_id = ${reader}) as reviews,
    (select count(*)::int from user_books where user_id = ${reader} and status = 'dnf') as brave_dnf,
    (select count(*)::int from user_books where user_id = ${reader} and scanned) as scanner,
    (select count(*)::int from year_goals where user_id = ${reader} and books_per_year <= (
      select count(*) from user_books where user_books.user_id = ${reader} and status = 'read'
        and finished_on between make_date(year, 1, 1) and make_date(year, 12, 31))) as goal_reached,
    (select count(*)::int from read_members mine join group_reads on group_reads.id = mine.read_id
      where mine.user_id = ${reader} and mine.status = 'joined' and kind = 'buddy' and exists (
        select from read_members other
        where other.read_id = mine.read_id and other.user_id <> ${reader} and other.status = 'joined')) as buddy,
    -- Who inherits a club has joined it later.
    (select count(*)::int from club_members join clubs on clubs.id = club_id
      where user_id = ${reader} and role = 'owner' and joined_at < created_at + interval '1 second') as club_founder`))
}

type BoardFigures = Some<'abc_done' | 'color_done' | 'genre_done' | 'bingo'>

async function boardFigures(db: Db, reader: Id): Promise<BoardFigures> {
  const boards = await standings(db, reader, await storedChallenges(db, reader, sql`kind <> 'count'`))
  const complete = (kind: ChallengeKind) =>
    boards.filter(({ challenge, isComplete }) => challenge.kind === kind && isComplete).length
  // Bingo is the best single board, not a sum: boards with 2, 5 and 1 lines give 5. The leading 0
  // keeps a reader without boards from getting -Infinity.
  return {
    abc_done: complete('abc'),
    color_done: complete('color'),
    genre_done: complete('genre'),
    bingo: Math.max(0, ...boards.map(({ lines }) => lines)),
  }
}

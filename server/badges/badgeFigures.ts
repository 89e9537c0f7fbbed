/*
 * Calculates the numbers that badge targets are compared with, such as books read or hours logged,
 * for one reader. A table of groups says which figures each group provides and which kinds of
 * change can move them. The loader walks this table, skips the groups that a change can't affect,
 * asks the others only for the wanted keys and merges the answers into one object. Most groups are
 * a single SQL select, while the streak, the hours and the challenge boards come from functions of
 * other modules.
 */
import { sql, type SQL } from 'drizzle-orm'
import type { ChallengeKind } from '@contract/keys'
import type { Id } from '@contract/records'
import { loadChallengeProgress } from '../challenges/progress'
import { isWithOthers, memberships } from '../challenges/seasonFacts'
import { loadStoredChallenges } from '../challenges/storedChallenges'
import { firstRow, sqlArray, type Db } from '../db'
import { finishedConditions, countMinutesRead, toHours } from '../figures'
import { requireFound } from '../http/errors'
import { daysTaken } from '../records/bookRecords'
import { loadReadingDays } from '../streak'
import { hasOnlyImportedMoods } from '../visibility'
import type { BadgeKey } from './definitions'
import { isEarlyMorning, isNight } from './timesOfDay'

/** The kinds of data that the most frequent writes change. */
export type ChangeKind = 'books' | 'covers' | 'log' | 'reviews'

/** The figures on which badges depend, and two more that are shown with them. */
type FigureKey = BadgeKey | 'timedSessions' | 'booksWithGenre'
/**
 * A missing key means that the figure wasn't loaded, not that it is zero. `findNewLevels` counts
 * it as 0, so it earns no level.
 */
export type Figures = Partial<Record<FigureKey, number>>

interface FigureGroup {
  /** The frequent kinds of change that can affect these figures. */
  affectedBy: readonly ChangeKind[]
  keys: readonly FigureKey[]
  load: (db: Db, reader: Id, keys: readonly FigureKey[]) => Promise<Figures>
}

/** Creates a group of figures that one query loads. The query calculates only the requested ones. */
function figuresFromQuery(
  affectedBy: readonly ChangeKind[], expressions: Partial<Record<FigureKey, SQL>>, fromClause: (reader: Id) => SQL,
): FigureGroup {
  return {
    affectedBy,
    keys: Object.keys(expressions) as FigureKey[],
    async load(db, reader, requestedKeys) {
      // The parentheses let a whole subselect stand as a column. The cast turns a `bigint` count,
      // which Postgres drivers usually return as a string, into a number, and the boolean of
      // `weekend_warrior` into 0 or 1, so that it can meet the target 1.
      const columns = requestedKeys.map(key => sql`(${expressions[key]})::int as ${sql.identifier(key)}`)
      // Aggregates without `group by` give one row even if nothing matches, so a reader without
      // books gets zeros. With `userRow` there is a row only if the user exists.
      return requireFound(await firstRow<Figures>(db, sql`select ${sql.join(columns, sql`, `)} from ${fromClause(reader)}`))
    },
  }
}

/**
 * Exactly 10,800 seconds are enough. The query adds `earlier_seconds`, so a session split over two
 * days counts as a whole.
 */
const marathonSeconds = 3 * 60 * 60

/** The kind of challenge that each figure is taken from. */
const boardKinds: Partial<Record<FigureKey, ChallengeKind>> = {
  abc_done: 'abc', color_done: 'color', genre_done: 'genre', bingo: 'bingo',
}

/**
 * Figures share a group if they share a `from` clause. If `affectedBy` lacks a kind of change,
 * writes that name only this kind won't award the badge. An empty list, as for `buddy`, means that
 * the group is loaded only when `changed` is omitted.
 */
const figureGroups: FigureGroup[] = [
  figuresFromQuery(['books'], {
    books: sql`count(*)`,
    pages: sql`coalesce(sum(user_books.total_pages), 0)`,
    genres: sql`count(distinct user_books.main_genre)`,
    booksWithGenre: sql`count(user_books.main_genre)`,
    audiobook: sql`count(*) filter (where user_books.format = 'audio')`,
    rereader: sql`count(*) filter (where user_books.reread_index > 0)`,
    speed_reader: sql`count(*) filter (where ${daysTaken} <= 2)`,
    book_boss: sql`count(*) filter (where user_books.total_pages >= 500)`,
  }, reader => sql`user_books where ${finishedConditions({ reader }, {})}`),

  figuresFromQuery(['books'], {
    cozy_book: sql`count(*) filter (where 'cozy_fantasy' = any(works.genres))`,
    fantasy_book: sql`count(*) filter (where 'fantasy' = any(works.genres))`,
    classic_book: sql`count(*) filter (where 'classics' = any(works.genres))`,
  }, reader => sql`user_books join works on works.id = user_books.work_id where ${finishedConditions({ reader }, {})}`),

  figuresFromQuery(['books'], {
    brave_dnf: sql`select count(*) from user_books where user_id = users.id and status = 'dnf'`,
    scanner: sql`select count(*) from user_books where user_id = users.id and scanned`,
    goal_reached: sql`select count(*) from year_goals where user_id = users.id and books_per_year <= (
      select count(*) from user_books where user_books.user_id = users.id and status = 'read'
        and finished_on between make_date(year, 1, 1) and make_date(year, 12, 31))`,
  }, userRow),

  figuresFromQuery(['log'], {
    timedSessions: sql`count(*) filter (where timed)`,
    night_owl: sql`count(*) filter (where ${isNight})`,
    early_bird: sql`count(*) filter (where ${isEarlyMorning})`,
    marathon: sql`count(*) filter (where timed and seconds + earlier_seconds >= ${marathonSeconds})`,
  }, reader => sql`reading_log where reading_log.user_id = ${reader}`),

  figuresFromQuery(['log'], {
    weekend_warrior: sql`exists (
      select from reading_log saturday join reading_log sunday on sunday.user_id = saturday.user_id
        and sunday.day = saturday.day + 1
      where saturday.user_id = users.id and extract(isodow from saturday.day) = 6
        and (saturday.seconds > 0 or saturday.progressed) and (sunday.seconds > 0 or sunday.progressed))`,
  }, userRow),

  figuresFromQuery(['reviews'], {
    reviews: sql`count(*)`,
  }, reader => sql`reviews join user_books on user_books.id = user_book_id
    where user_books.user_id = ${reader} and not ${hasOnlyImportedMoods}`),

  figuresFromQuery([], {
    buddy: sql`select count(*) from ${memberships}
      where membership.user_id = users.id and group_reads.kind = 'buddy' and ${isWithOthers}`,
    // Readers who became the owner later don't count. Only the founder joined as soon as the club was created.
    club_founder: sql`select count(*) from club_members join clubs on clubs.id = club_id
      where user_id = users.id and role = 'owner' and joined_at < clubs.created_at + interval '1 second'`,
  }, userRow),

  {
    affectedBy: ['log'], keys: ['streak'],
    load: async (db, reader) => ({ streak: (await loadReadingDays(db, reader)).longestStreak() }),
  },
  {
    affectedBy: ['log'], keys: ['hours'],
    load: async (db, reader) => ({ hours: toHours(await countMinutesRead(db, { reader })) }),
  },
  { affectedBy: ['books', 'covers'], keys: Object.keys(boardKinds) as FigureKey[], load: loadBoardFigures },
]

/**
 * Gives one row for expressions that are subselects tied to `users.id`. Counts over different
 * tables can then share a query without joins that multiply their rows.
 */
function userRow(reader: Id): SQL {
  return sql`users where users.id = ${reader}`
}

async function loadBoardFigures(db: Db, reader: Id, keys: readonly FigureKey[]): Promise<Figures> {
  const kinds = keys.flatMap(key => boardKinds[key] ?? [])
  const challenges = await loadStoredChallenges(db, reader, sql`kind = any(${sqlArray(kinds, 'text')})`)
  const boards = await loadChallengeProgress(db, reader, challenges)
  const figures: Figures = {}
  for (const key of keys) {
    const boardsOfKind = boards.filter(({ challenge }) => challenge.kind === boardKinds[key])
    // Lines of different boards aren't added up: boards with 3 and 5 lines give 5. The 0 covers a
    // reader without a bingo board, where `Math.max` would return `-Infinity`.
    const mostBingoLines = Math.max(0, ...boardsOfKind.map(({ lines }) => lines))
    const completeBoards = boardsOfKind.filter(({ isComplete }) => isComplete)
    figures[key] = key === 'bingo' ? mostBingoLines : completeBoards.length
  }
  return figures
}

interface FigureSelection {
  /** The figures to load. If omitted, all are loaded. */
  keys?: readonly FigureKey[]
  /** Loads only figures that these kinds of change can affect. */
  changed?: readonly ChangeKind[]
}

export async function loadBadgeFigures(db: Db, reader: Id, { keys, changed }: FigureSelection = {}): Promise<Figures> {
  const figures: Figures = {}
  for (const group of figureGroups) {
    // Omitting `changed` loads every group, but an empty array loads none. With `['covers']`, only
    // the board figures are loaded.
    const isAffected = !changed || changed.some(change => group.affectedBy.includes(change))
    if (!isAffected) continue
    const selectedKeys = group.keys.filter(key => !keys || keys.includes(key))
    // The groups run one after another, as `db` may be the transaction of `awardBadges`, which has
    // a single connection.
    if (selectedKeys.length) Object.assign(figures, await group.load(db, reader, selectedKeys))
  }
  return figures
}

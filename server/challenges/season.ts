/*
 * Calculates how far a reader and their friends are with the tasks of a season. Progress isn't
 * stored: facts and reading days are loaded, `seasonTasks` turns them into tasks without touching
 * the database, and `countDone` reduces those to a number. The reader's own tasks and those of
 * friends take the same path, so a changed rule applies to both. `loadSeasonChallenge` adds the
 * badge, the friends and the finished books.
 */
import { sql } from 'drizzle-orm'
import { daysBetween } from '@contract/days'
import type { SeasonTaskKey } from '@contract/keys'
import type { Day, Id, Person, SeasonChallenge, SeasonTask } from '@contract/records'
import { seasonOf, type SeasonSpan } from '@contract/seasons'
import { seasonKey } from '../badges/definitions'
import { queryJsonList, sqlArray, rows, type Db } from '../db'
import { finishedConditions } from '../figures'
import { requireFound } from '../http/errors'
import { bookBrief, userBooksWithJoins, isShareable } from '../records/bookRecords'
import { jsonObject } from '../records/jsonObject'
import { personRecord } from '../records/personRecord'
import { ReadingDays, loadReadingDays } from '../streak'
import { loadSeasonFactsOfFriends, loadSeasonFactsOfReader, type SeasonFacts } from './seasonFacts'

/**
 * `streak` counts days, `minutes` counts minutes and the others count books. A new key needs an
 * entry here and a row in `seasonTasks`, as `taskCount` is taken from this object while the
 * overview counts the tasks that were built.
 */
const taskTargets: Record<SeasonTaskKey, number> = { streak: 7, start_tbr: 1, books: 3, minutes: 600, together: 1 }
export const taskCount = Object.keys(taskTargets).length
/** The number of completed tasks that earn the badge of the season. */
export const tasksNeededForBadge = 3

type TaskProgress = Pick<SeasonTask, 'progress' | 'doneOn' | 'bookTitle'>

function seasonTasks(facts: SeasonFacts, days: ReadingDays, { start, end }: SeasonSpan): SeasonTask[] {
  const buildTask = (key: SeasonTaskKey, taskProgress: TaskProgress, running = false): SeasonTask => {
    const target = taskTargets[key]
    return { key, target, ...taskProgress, done: taskProgress.progress >= target, running }
  }
  const bookProgress = (key: SeasonTaskKey, books: SeasonFacts['finished']): TaskProgress => {
    // The books are sorted by day, so the one at index target - 1 reached the target: for 3 books
    // that is `books[2]`, even if more follow. With fewer there is none, and both the day and the
    // title are null.
    const completingBook = books[taskTargets[key] - 1]
    return { progress: books.length, doneOn: completingBook?.day ?? null, bookTitle: completingBook?.title ?? null }
  }
  return [
    buildTask('streak', {
      progress: days.longestStreak(start, end),
      doneOn: days.streakReachedOn(taskTargets.streak, start, end),
      bookTitle: null,
    }),
    buildTask('start_tbr', bookProgress('start_tbr', facts.started)),
    buildTask('books', bookProgress('books', facts.finished)),
    buildTask('minutes', minutesProgress(facts.minutes)),
    buildTask('together', bookProgress('together', facts.together), facts.isTogether),
  ]
}

function minutesProgress(days: SeasonFacts['minutes']): TaskProgress {
  let progress = 0
  let doneOn: Day | null = null
  for (const { day, minutes } of days) {
    progress += minutes
    // The first day at the target is kept. With 250, 300, 100 and 50 minutes the sums are 250,
    // 550, 650 and 700, so the third day counts. The loop goes on because `progress` needs the
    // full sum.
    if (progress >= taskTargets.minutes) doneOn ??= day
  }
  return { progress, doneOn, bookTitle: null }
}

const countDone = (tasks: readonly SeasonTask[]) => tasks.filter(({ done }) => done).length

/** The reader's tasks in several seasons, in the order of `spans`. */
export async function loadTasksOfSeasons(
  db: Db, reader: Id, spans: readonly SeasonSpan[], days: ReadingDays, today: Day,
): Promise<SeasonTask[][]> {
  const facts = await loadSeasonFactsOfReader(db, reader, spans, today)
  // The query sets no order for its rows, so facts are matched to spans by their start day.
  return spans.map(span => seasonTasks(requireFound(facts.find(({ start }) => start === span.start)), days, span))
}

export async function loadTasksOfSeason(db: Db, reader: Id, span: SeasonSpan, today: Day): Promise<SeasonTask[]> {
  return requireFound((await loadTasksOfSeasons(db, reader, [span], await loadReadingDays(db, reader), today))[0])
}

export async function countCompletedTasks(db: Db, reader: Id, span: SeasonSpan, today: Day): Promise<number> {
  return countDone(await loadTasksOfSeason(db, reader, span, today))
}

/**
 * Today and the end day both count, so the last day of a season gives 1.
 */
export const daysLeft = (today: Day, end: Day) => daysBetween(today, end) + 1

export async function loadSeasonChallenge(db: Db, reader: Id, today: Day): Promise<SeasonChallenge> {
  const span = seasonOf(today)
  const tasks = await loadTasksOfSeason(db, reader, span, today)
  // The badge is read from its stored row, not derived from `done`, so the two can differ. The
  // select names no columns since only the number of rows matters.
  const badgeLevel = await rows(db, sql`
    select from badge_levels where badge_levels.user_id = ${reader} and key = ${seasonKey(span)}`)
  return {
    ...span,
    daysLeft: daysLeft(today, span.end),
    done: countDone(tasks),
    total: taskCount,
    needed: tasksNeededForBadge,
    badgeEarned: badgeLevel.length > 0,
    tasks,
    friends: await loadFriendsTakingPart(db, reader, span, today),
    books: await loadSeasonBooks(db, reader, span),
  }
}

async function loadSeasonBooks(db: Db, reader: Id, { start, end }: SeasonSpan): Promise<SeasonChallenge['books']> {
  type SeasonBook = SeasonChallenge['books'][number]
  const books = await queryJsonList<SeasonBook>(db, sql`
    select ${jsonObject<SeasonBook>({ book: bookBrief, shareable: isShareable })} as record
    from ${userBooksWithJoins(reader)} where ${finishedConditions({ reader }, { from: start, to: end })}
    order by user_books.finished_on desc, user_books.id`)
  return books.parse()
}

/**
 * Shared by the friends whose days aren't loaded, so it must stay empty.
 */
const noReadingDays = new ReadingDays([], [])

async function loadFriendsTakingPart(db: Db, reader: Id, span: SeasonSpan, today: Day): Promise<SeasonChallenge['friends']> {
  const tasksDoneByFriend = new Map<Id, number>()
  for (const facts of await loadSeasonFactsOfFriends(db, reader, span, today)) {
    // A friend with too few stamps can't have completed the streak task, so their days aren't needed.
    const mayHaveStreak = facts.stamps >= taskTargets.streak
    const days = mayHaveStreak ? await loadReadingDays(db, facts.reader) : noReadingDays
    const tasksDone = countDone(seasonTasks(facts, days, span))
    // Friends without a completed task are left out.
    if (tasksDone) tasksDoneByFriend.set(facts.reader, tasksDone)
  }
  // The people come sorted by id, and the stable sort below keeps that order among friends with
  // equal counts. If no friend has completed a task, the array is empty and matches nobody.
  const people = await queryJsonList<Person>(db, sql`
    select ${personRecord} as record from users
    where users.id = any(${sqlArray([...tasksDoneByFriend.keys()], 'uuid')}) order by users.id`)
  return people.parse()
    .map(user => ({ user, done: tasksDoneByFriend.get(user.id) ?? 0, total: taskCount }))
    .sort((a, b) => b.done - a.done)
}

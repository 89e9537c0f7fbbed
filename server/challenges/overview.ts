/*
 * Gathers what a reader sees about challenges on one day: the tasks of the current season, the
 * unarchived challenges sorted into lists, and the badge and streak figures. Stored challenges
 * first get their progress, which decides their list, and only then are they cut down to
 * summaries. The sorting needs the books and filled slots that a summary no longer carries.
 */
import { eq, sql } from 'drizzle-orm'
import { challengeKinds } from '@contract/keys'
import type { ChallengeOverview, Day, Id } from '@contract/records'
import { seasonOf } from '@contract/seasons'
import type { Db } from '../db'
import { badgeLevels } from '../db/schema'
import { loadReadingDays, loadStreakKind } from '../streak'
import { completedOn, loadChallengeProgress, summaryOf, type ChallengeProgress } from './progress'
import { daysLeft, loadTasksOfSeason } from './season'
import { loadStoredChallenges } from './storedChallenges'

/** Whether a board was started but not filled in time. Reading goals of past years aren't listed here. */
function isExpiredBoard({ challenge, isComplete, endsOn, done }: ChallengeProgress, today: Day): boolean {
  const isBoard = challenge.kind !== 'count'
  // A custom board counts as started even while it is empty. Any other board needs at least one
  // filled slot, or it drops out of the overview when its period ends.
  const wasStarted = done > 0 || challenge.template === 'custom'
  return isBoard && wasStarted && !isComplete && endsOn < today
}

export async function loadChallengeOverview(db: Db, reader: Id, today: Day): Promise<ChallengeOverview> {
  const season = seasonOf(today)
  const tasks = await loadTasksOfSeason(db, reader, season, today)
  const unarchivedChallenges = await loadStoredChallenges(db, reader, sql`challenges.archived_at is null`)
  const challenges = await loadChallengeProgress(db, reader, unarchivedChallenges)
  const streakKind = await loadStreakKind(db, reader)
  // Rows of the same family count once: three levels of one family add 1.
  const earnedFamilies = db.selectDistinct({ family: badgeLevels.family }).from(badgeLevels)
    .where(eq(badgeLevels.userId, reader)).as('earned')
  return {
    season: {
      season: season.season, done: tasks.filter(({ done }) => done).length, total: tasks.length,
      daysLeft: daysLeft(today, season.end),
    },
    ...buildChallengeLists(challenges, today),
    badgesEarned: await db.$count(earnedFamilies),
    streakKind,
    currentStreak: (await loadReadingDays(db, reader)).streakOfKind(streakKind, today),
  }
}

function buildChallengeLists(challenges: readonly ChallengeProgress[], today: Day) {
  // The end day still counts as active, and a challenge completed early leaves this list at once.
  const active = challenges.filter(({ isComplete, endsOn }) => !isComplete && endsOn >= today)
  const completed = challenges.filter(({ isComplete }) => isComplete)
    .sort((a, b) => completedOn(b).localeCompare(completedOn(a)))
  const expired = challenges.filter(progress => isExpiredBoard(progress, today))
    .sort((a, b) => b.endsOn.localeCompare(a.endsOn))

  const thisYear = Number(today.slice(0, 4))
  const isOfThisYear = ({ challenge }: ChallengeProgress) => challenge.year === thisYear
  const isGoalOfThisYear = (progress: ChallengeProgress) => progress.challenge.kind === 'count' && isOfThisYear(progress)
  // Both filters keep the incoming order, so the rest stays newest first behind this year's goal.
  const goalFirst = [...active.filter(isGoalOfThisYear), ...active.filter(progress => !isGoalOfThisYear(progress))]
  // Completed challenges count here too, so a reading goal met in March isn't offered again that
  // year. Archived ones weren't loaded, so archiving a goal makes its kind available again.
  const kindsOfThisYear = challenges.filter(isOfThisYear).map(({ challenge }) => challenge.kind)
  return {
    active: goalFirst.map(progress => summaryOf(progress, today)),
    completed: [...completed, ...expired].map(progress => summaryOf(progress, today)),
    available: challengeKinds.filter(kind => kind === 'bingo' || !kindsOfThisYear.includes(kind)),
  }
}

/*
 * Builds the list of a reader's badges, earned or not, and records which levels they have seen.
 * `loadBadgeList` reads the stored levels once into a map by key, which the lasting badges and the
 * season badges both consult. Those rows alone decide what is earned; the computed figures only
 * supply progress and facts. `badgeProgress` turns levels and a figure into the shared part of
 * each badge.
 */
import { sql } from 'drizzle-orm'
import type { Visibility } from '@contract/keys'
import type { Achievement, AchievementLevel, AchievementList, Day, Id, Instant } from '@contract/records'
import { seasonOf } from '@contract/seasons'
import { isForOthers } from '@contract/visibility'
import { taskCount, tasksNeededForBadge, loadTasksOfSeasons } from '../challenges/season'
import { now } from '../clock'
import { firstRow, sqlArray, rows, type Db } from '../db'
import { badgeLevels } from '../db/schema'
import { requireFound } from '../http/errors'
import { instant } from '../records/jsonObject'
import { loadReadingDays, type ReadingDays } from '../streak'
import { loadBadgeFigures } from './badgeFigures'
import { badges, seasonIcon, seasonKey, parseSeasonKey, type BadgeLevel, type VisibilitySetting } from './definitions'

interface EarnedLevel {
  key: string
  earnedAt: Instant
  quiet: boolean
  isNew: boolean
}

type EarnedLevels = Map<string, EarnedLevel>

export async function loadBadgeList(db: Db, reader: Id, today: Day): Promise<AchievementList> {
  // A level that was only announced has no `seen_at` yet, so it still counts as new.
  const levels = await rows<EarnedLevel>(db, sql`
    select key, ${instant(badgeLevels.earnedAt)} as "earnedAt", from_import as quiet, seen_at is null as "isNew"
    from badge_levels where badge_levels.user_id = ${reader}`)
  const earnedLevels = new Map(levels.map(level => [level.key, level]))
  // Loaded once for both kinds of badges: the streak and the season tasks use the same days.
  const days = await loadReadingDays(db, reader)
  const badgeRecords = [
    ...await loadLastingBadges(db, reader, earnedLevels, days),
    ...await loadSeasonBadges(db, reader, earnedLevels, days, today),
  ]
  // Counts badges, while `levels` below counts stored rows: a badge with three earned levels adds
  // 1 here and 3 there.
  const earned = badgeRecords.filter(badge => badge.earned).length
  return { items: badgeRecords, earned, levels: levels.length, remaining: badgeRecords.length - earned }
}

/**
 * Decides both which figures are loaded and which badges show a fact. The two uses have to agree,
 * or a fact would fall back to 0.
 */
const showsFact = ({ key, levels }: typeof badges[number]) => levels.length > 1 && key !== 'streak'

async function loadLastingBadges(
  db: Db, reader: Id, earnedLevels: EarnedLevels, days: ReadingDays,
): Promise<Achievement[]> {
  // Badges with one level are either earned or not, so their figures aren't needed.
  const keysWithFact = badges.filter(showsFact).map(({ key }) => key)
  // A badge with one level may have no figure here. It then shows progress 0 until it is earned,
  // and its full target afterwards.
  const progressByBadge = {
    ...await loadBadgeFigures(db, reader, { keys: [...keysWithFact, 'timedSessions', 'booksWithGenre'] }),
    streak: days.longestStreak(),
  }
  const { timedSessions, booksWithGenre } = progressByBadge
  // Only the facts are swapped: the badge for hours still progresses by hours but tells the timed
  // sessions, and the one for genres tells the books with a genre.
  const factByBadge = { ...progressByBadge, hours: timedSessions, genres: booksWithGenre }
  const visibilities = await loadVisibilities(db, reader)
  return badges.map(badge => {
    const { key, icon, guard, rare, levels } = badge
    // In a rare badge just the last level is marked as rare.
    const levelRecords = levels.map(level =>
      ({ ...achievementLevel(earnedLevels, level), rare: rare && level === levels.at(-1) }))
    return {
      ...badgeProgress(levelRecords, earnedLevels, progressByBadge[key] ?? 0),
      key, family: key, icon, season: null, seasonYear: null,
      fact: showsFact(badge) ? factByBadge[key] ?? 0 : null,
      shareable: guard === null || isForOthers(visibilities[guard]),
    }
  })
}

async function loadVisibilities(db: Db, reader: Id): Promise<Record<VisibilitySetting, Visibility>> {
  return requireFound(await firstRow<Record<VisibilitySetting, Visibility>>(db, sql`
    select shelves_visibility as "shelvesVisibility", reviews_visibility as "reviewsVisibility",
      progress_visibility as "progressVisibility"
    from reader_settings where reader_settings.user_id = ${reader}`))
}

/** The badge of the current season and all earned badges of other seasons, newest first. */
async function loadSeasonBadges(
  db: Db, reader: Id, earnedLevels: EarnedLevels, days: ReadingDays, today: Day,
): Promise<Achievement[]> {
  // The set keeps the current season from appearing twice once it is earned. The map also holds
  // keys of lasting badges, which drop out where `parseSeasonKey` finds no season.
  const keys = new Set([seasonKey(seasonOf(today)), ...earnedLevels.keys()])
  const seasons = [...keys].flatMap(key => parseSeasonKey(key) ?? []).sort((a, b) => a.start < b.start ? 1 : -1)
  // The result is matched to `seasons` by index below, so the sorting has to come first.
  const tasksBySeason = await loadTasksOfSeasons(db, reader, seasons, days, today)
  return seasons.map((season, index) => {
    const key = seasonKey(season)
    const completedTasks = tasksBySeason[index]?.filter(task => task.done).length ?? 0
    const isEarned = earnedLevels.has(key)
    // Earning the badge raises the target from the tasks needed for it to all tasks of the season.
    const target = isEarned ? taskCount : tasksNeededForBadge
    const onlyLevel = achievementLevel(earnedLevels, { key, target })
    // The explicit `progress` has to follow the spread, because `badgeProgress` would report an
    // earned badge as complete even with tasks left.
    return {
      ...badgeProgress([onlyLevel], earnedLevels, completedTasks),
      key, family: key, icon: seasonIcon, season: season.season, seasonYear: season.year, shareable: true,
      progress: completedTasks, target,
      // An earned badge shows at least the tasks that it needed, even if their books have been deleted since.
      fact: isEarned ? Math.max(completedTasks, tasksNeededForBadge) : completedTasks,
    }
  })
}

function achievementLevel(earnedLevels: EarnedLevels, { key, target }: BadgeLevel): AchievementLevel {
  const earnedLevel = earnedLevels.get(key)
  return { key, target, earnedAt: earnedLevel?.earnedAt ?? null, rare: false, quiet: earnedLevel?.quiet ?? false }
}

/** The earned levels of a badge and the progress towards the next one. Levels stay earned if the figure falls. */
function badgeProgress(levels: AchievementLevel[], earnedLevels: EarnedLevels, figure: number) {
  // Takes the first unearned level, so levels have to be listed from lowest to highest. With
  // targets 1, 10 and 50, the first two earned and a figure of 23, the badge has level 2 and
  // progress 23 of 50. With all three earned it shows 50 of 50, whatever the figure is.
  const nextLevel = levels.find(({ earnedAt }) => !earnedAt)
  const target = nextLevel?.target ?? levels.at(-1)?.target ?? 1
  const earnedCount = levels.filter(({ earnedAt }) => earnedAt).length
  // Only a badge with a single level has a date of its own; otherwise the dates are found on the
  // levels.
  const [onlyLevel] = levels.length === 1 ? levels : []
  return {
    level: earnedCount, levels,
    earned: earnedCount > 0, earnedAt: onlyLevel?.earnedAt ?? null,
    progress: nextLevel ? figure : target,
    target,
    new: levels.some(({ key }) => earnedLevels.get(key)?.isNew),
  }
}

/** Marks levels as seen, or only as announced. */
export async function markBadgesSeen(db: Db, reader: Id, keys: string[], onlyAnnounced: boolean): Promise<void> {
  const announcedAt = now().toISOString()
  const seenAt = onlyAnnounced ? null : announcedAt
  // `coalesce` keeps the first time of each kind, so repeating a request changes nothing. When
  // levels are only announced, `seenAt` is null and `seen_at` stays as it was.
  await db.execute(sql`
    update badge_levels set announced_at = coalesce(announced_at, ${announcedAt}), seen_at = coalesce(seen_at, ${seenAt})
    where badge_levels.user_id = ${reader} and key = any(${sqlArray(keys, 'text')})`)
}

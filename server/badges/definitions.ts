import { sql, type SQL } from 'drizzle-orm'
import type { Season } from '@contract/keys'
import type { EarnedBadge } from '@contract/records'
import { seasonSpan, type SeasonSpan } from '@contract/seasons'
import { readerSettings } from '../db/schema'
import { shownToOthers } from '../visibility'

/** The setting on which a badge depends. If it is `private`, the badge can't be shared. */
export type VisibilitySetting = 'shelvesVisibility' | 'reviewsVisibility' | 'progressVisibility'

export interface BadgeLevel {
  key: string
  target: number
}

interface Badge {
  key: string
  icon: string
  guard: VisibilitySetting | null
  /** Whether the highest level is shown as rare. */
  rare: boolean
  levels: readonly BadgeLevel[]
}

/** All badges except those of the seasons, in the order in which they are shown, with the lowest level first. */
export const badges = [
  ladder('books', 'book', 'shelvesVisibility', { first_book: 1, books_10: 10, books_25: 25, books_50: 50, books_100: 100 }, true),
  ladder('streak', 'flame', 'progressVisibility', { streak_7: 7, streak_30: 30, streak_100: 100 }, true),
  ladder('hours', 'timer', 'progressVisibility', { hours_10: 10, hours_100: 100, hours_500: 500 }, true),
  ladder('genres', 'grid', 'shelvesVisibility', { genre_explorer: 5, genre_master: 10 }),
  ladder('reviews', 'pencil', 'reviewsVisibility', { first_review: 1, reviews_10: 10, reviews_50: 50 }, true),
  ladder('pages', 'file', 'progressVisibility', { pages_1000: 1000, pages_5000: 5000, pages_10000: 10_000 }, true),
  ladder('night_owl', 'moon', 'progressVisibility', { night_owl: 1, night_owl_10: 10, night_owl_25: 25 }),
  ladder('early_bird', 'bell', 'progressVisibility', { early_bird: 1, early_bird_10: 10, early_bird_25: 25 }),
  ladder('audiobook', 'sound', 'shelvesVisibility', { audiobook: 1, audiobook_5: 5, audiobook_10: 10 }),
  ladder('rereader', 'refresh', 'shelvesVisibility', { rereader: 1, rereader_3: 3, rereader_5: 5 }),
  ladder('brave_dnf', 'flag', 'shelvesVisibility', { brave_dnf: 1, brave_dnf_5: 5 }),
  ladder('bingo', 'trophy', null, { bingo_line: 1, bingo_full: 12 }, true),
  single('buddy', 'buddy'),
  single('scanner', 'scan'),
  single('club_founder', 'crown'),
  single('speed_reader', 'bolt', 'progressVisibility'),
  single('book_boss', 'file', 'shelvesVisibility'),
  single('weekend_warrior', 'calendar', 'progressVisibility'),
  single('marathon', 'timer', 'progressVisibility'),
  single('cozy_book', 'leaf', 'shelvesVisibility'),
  single('fantasy_book', 'sword', 'shelvesVisibility'),
  single('classic_book', 'star', 'shelvesVisibility'),
  single('goal_reached', 'check'),
  single('abc_done', 'list'),
  single('color_done', 'drop'),
  single('genre_done', 'grid'),
]

export type BadgeKey = typeof badges[number]['key']

function ladder<Key extends string>(
  key: Key, icon: string, guard: VisibilitySetting | null, targets: Record<string, number>, rare = false,
): Badge & { key: Key } {
  return { key, icon, guard, rare, levels: Object.entries(targets).map(([key, target]) => ({ key, target })) }
}

function single<Key extends string>(key: Key, icon: string, guard: VisibilitySetting | null = null) {
  return ladder(key, icon, guard, { [key]: 1 })
}

/** Whether a badge may be shared, for a query with `badge_levels` and the `reader_settings` of their reader. */
export function mayBeShared(): SQL {
  const cases = badges.flatMap(({ key, guard }) =>
    guard ? [sql`when badge_levels.family = ${key} then ${shownToOthers(readerSettings[guard])}`] : [])
  return sql`case ${sql.join(cases, sql` `)} else true end`
}

/** Whether friends see a badge on their home screen, in a query with the same tables. */
export const mayBeShownToFriends = (): SQL => sql`(not badge_levels.from_private and ${mayBeShared()})`

export const seasonIcon = 'trophy'

export const seasonKey = ({ season, year }: SeasonSpan) => `season_${season}_${year}`

/** The season whose badge has this key; null for every other badge. */
export function parseSeasonKey(key: string): SeasonSpan | null {
  const [, season, year] = /^season_(winter|spring|summer|autumn)_(\d{4})$/.exec(key) ?? []
  return season ? seasonSpan(season as Season, Number(year)) : null
}

const levelsByKey = new Map(badges.flatMap(badge =>
  badge.levels.map((level, index) => [level.key, { badge, level, index }])))

export function earnedBadge(key: string): EarnedBadge {
  const definition = levelsByKey.get(key)
  if (!definition) return earnedSeasonBadge(key)
  const { badge, level, index } = definition
  return {
    key, family: badge.key, level: index + 1, levels: badge.levels.length, target: level.target, icon: badge.icon,
    season: null, seasonYear: null,
  }
}

function earnedSeasonBadge(key: string): EarnedBadge {
  const span = parseSeasonKey(key)
  return {
    key, family: key, level: 1, levels: 1, target: 1, icon: seasonIcon,
    season: span?.season ?? null, seasonYear: span?.year ?? null,
  }
}

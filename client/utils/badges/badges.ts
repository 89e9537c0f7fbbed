import type { Achievement, AchievementLevel, EarnedBadge } from '@contract/records'

export const badgeFilters = ['all', 'earned', 'almost'] as const
export type BadgeFilter = typeof badgeFilters[number]

/** Progress towards the next level, from 0 to 1. */
export const badgeProgress = ({ progress, target }: Pick<Achievement, 'progress' | 'target'>): number =>
  target > 0 ? Math.min(1, progress / target) : 0

export const isTopLevel = ({ level, levels }: Pick<Achievement, 'level' | 'levels'>): boolean => level >= levels.length

const isAlmostEarned = (badge: Achievement): boolean =>
  !isTopLevel(badge) && badge.progress > 0 && badgeProgress(badge) >= 0.4

export function filterBadges(badges: Achievement[], filter: BadgeFilter): Achievement[] {
  switch (filter) {
    case 'earned': return badges.filter(badge => badge.earned)
    case 'almost': return badges.filter(isAlmostEarned).sort((a, b) => badgeProgress(b) - badgeProgress(a))
    default: return badges
  }
}

/** Returns the first entry with the greatest value, and ignores entries without a value. */
function entryWithMaximum<Entry, Value extends string | number>(
  entries: readonly Entry[], valueOf: (entry: Entry) => Value | null | undefined,
): Entry | null {
  let maximum: { entry: Entry, value: Value } | null = null
  for (const entry of entries) {
    const value = valueOf(entry)
    if (value == null) continue
    if (!maximum || value > maximum.value) maximum = { entry, value }
  }
  return maximum?.entry ?? null
}

/** Returns the level that was earned last. An import earns several levels at once, of which the highest counts. */
export const latestEarnedLevel = ({ levels }: Pick<Achievement, 'levels'>): AchievementLevel | null =>
  entryWithMaximum([...levels].reverse(), level => level.earnedAt)

/** Returns the key of the latest badge that the reader hasn't seen yet. */
export function newestFreshBadge(badges: readonly Achievement[], unseenKeys: ReadonlySet<string>): string | null {
  const unseenBadges = badges.filter(({ key }) => unseenKeys.has(key))
  return entryWithMaximum(unseenBadges, badge => latestEarnedLevel(badge)?.earnedAt)?.key ?? null
}

export function topLevelPerFamily(badges: readonly EarnedBadge[]): EarnedBadge[] {
  const badgeByFamily = new Map<string, EarnedBadge>()
  for (const badge of badges) {
    const highestLevel = badgeByFamily.get(badge.family)?.level ?? 0
    if (badge.level > highestLevel) badgeByFamily.set(badge.family, badge)
  }
  return [...badgeByFamily.values()]
}

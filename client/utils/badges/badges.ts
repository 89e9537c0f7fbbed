import type { Achievement, AchievementLevel, EarnedBadge } from '@contract/records'

export const badgeFilters = ['all', 'earned', 'almost'] as const
export type BadgeFilter = typeof badgeFilters[number]

/** Progress towards the next level, from 0 to 1. */
export const badgeProgress = ({ progress, target }: Pick<Achievement, 'progress' | 'target'>): number =>
  target > 0 ? Math.min(1, progress / target) : 0

export const isTopLevel = ({ level, levels }: Pick<Achievement, 'level' | 'levels'>): boolean => level >= levels.length

export function filterBadges(badges: Achievement[], filter: BadgeFilter): Achievement[] {
  switch (filter) {
    case 'earned': return badges.filter(badge => badge.earned)
    case 'almost': return badges
      .filter(badge => !isTopLevel(badge) && badge.progress > 0 && badgeProgress(badge) >= 0.4)
      .sort((a, b) => badgeProgress(b) - badgeProgress(a))
    default: return badges
  }
}

/** Returns the first entry with the greatest value, and ignores entries without a value. */
function greatest<Entry, Value extends string | number>(
  entries: readonly Entry[], valueOf: (entry: Entry) => Value | null | undefined,
): Entry | null {
  let best: { entry: Entry, value: Value } | null = null
  for (const entry of entries) {
    const value = valueOf(entry)
    if (value != null && (!best || value > best.value)) best = { entry, value }
  }
  return best?.entry ?? null
}

export const latestEarnedLevel = ({ levels }: Pick<Achievement, 'levels'>): AchievementLevel | null =>
  greatest(levels, level => level.earnedAt)

/** Returns the key of the latest badge that the reader hasn't seen yet. */
export function newestFreshBadge(badges: readonly Achievement[], fresh: ReadonlySet<string>): string | null {
  const unseen = badges.filter(({ key }) => fresh.has(key))
  return greatest(unseen, badge => latestEarnedLevel(badge)?.earnedAt)?.key ?? null
}

/** Keeps only the highest level of each badge family. */
export function topLevelPerFamily(badges: readonly EarnedBadge[]): EarnedBadge[] {
  const top = new Map<string, EarnedBadge>()
  for (const badge of badges) {
    if (badge.level > (top.get(badge.family)?.level ?? 0)) top.set(badge.family, badge)
  }
  return [...top.values()]
}

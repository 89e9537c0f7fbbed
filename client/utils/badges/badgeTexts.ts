import type { Season } from '@contract/keys'
import type { Achievement, AchievementLevel, EarnedBadge } from '@contract/records'
import { dynamicKey } from '@/locales/keys'
import { formatCount } from '../texts/numbers'
import { translateSeasonLabel, type HasText, type TextLabel, type TranslateText } from '../texts/textLabels'
import { isTopLevel, latestEarnedLevel } from './badges'

interface OfSeason { season?: Season | null, seasonYear?: number | null }

/** Badges whose fact is always shown, since it counts something other than their levels. */
export const factAlwaysShown: readonly string[] = ['hours', 'genres']

/** Returns the highest level that was reached, or null for a badge of a season. */
const highestLevel = ({ season, level, levels }: Achievement): AchievementLevel | null =>
  season ? null : levels[level - 1] ?? null

/** Returns the name of a single level, or of a badge for a season. */
export function badgeTitle({ key, season, seasonYear }: { key: string } & OfSeason): TextLabel {
  return season
    ? { key: 'challenges.badges.season', params: { seasonKey: `stamps.kind.${season}`, year: seasonYear ?? '' } }
    : { key: dynamicKey(`challenges.badge.${key}`) }
}

/** Returns the name of a badge, which all its levels share. */
export function badgeName({ key, levels, season, seasonYear }: Achievement): TextLabel {
  if (!season && levels.length > 1) return { key: dynamicKey(`challenges.family.${key}`) }
  return badgeTitle({ key: levels[0]?.key ?? key, season, seasonYear })
}

export function badgeFamilyTitle(
  { family, levels, season }: Pick<EarnedBadge, 'family' | 'levels' | 'season'>,
): TextLabel | null {
  return levels > 1 && !season ? { key: dynamicKey(`challenges.family.${family}`) } : null
}

export function newBadgesTitle(badges: readonly EarnedBadge[]): TextLabel {
  const [first, ...others] = badges
  if (first && !others.length) return badgeTitle(first)
  return { key: 'challenges.badges.newCount', params: { n: badges.length }, n: badges.length }
}

/** Returns the progress of a badge. If the badge is new, names its newest level instead. */
export function badgeStatus(badge: Achievement, isNew = false): TextLabel {
  const { season, seasonYear, earned, progress, target } = badge
  const newLevel = isNew ? latestEarnedLevel(badge) : null
  if (newLevel) {
    const level = badgeTitle({ key: newLevel.key, season, seasonYear })
    return { key: 'challenges.badges.newLevel', params: { level } }
  }
  if (isTopLevel(badge)) return { key: 'challenges.badges.earned' }
  if (!earned && progress <= 0) return { key: 'challenges.badges.notYet' }
  return { key: 'challenges.sub.plain', params: { done: progress, total: target } }
}

/** Describes what the reader did for a level, such as "25 books read". */
export function badgeReachedText(
  translate: TranslateText, hasText: HasText, locale: string,
  { key, family, target }: Pick<EarnedBadge, 'key' | 'family' | 'target'>,
): string {
  const countKey = `challenges.reached.${family}`
  if (target > 1 && hasText(countKey)) return translate(countKey, { n: formatCount(target, locale) }, target)
  return translateSeasonLabel(translate, badgeTitle({ key }))
}

/** Returns a fact about a badge. Null if there is none, or if it only repeats the number in the name of the level. */
export function badgeFact(badge: Achievement, locale: string): TextLabel | null {
  const { key, season, levels, fact: count, target } = badge
  const isSingleBadge = !season && levels.length < 2
  if (isSingleBadge) return { key: dynamicKey(`challenges.fact.${key}`) }
  if (key === 'streak') return streakFact(badge)
  if (count === null || isCountInLevelName(badge, count)) return null

  const countText = formatCount(count, locale)
  return season
    ? { key: 'challenges.fact.season', params: { done: countText, total: target }, n: target }
    : { key: dynamicKey(`challenges.fact.${key}`), params: { n: countText }, n: count }
}

function streakFact(badge: Achievement): TextLabel | null {
  const level = highestLevel(badge)
  return level && { key: dynamicKey(`challenges.line.${level.key}`) }
}

function isCountInLevelName(badge: Achievement, count: number): boolean {
  if (badge.season || factAlwaysShown.includes(badge.key)) return false
  return count <= (highestLevel(badge)?.target ?? 0)
}

export interface BadgeShareTexts {
  kicker: string | null
  title: string
  fact: string | null
}

/** Returns the texts on the share image of an earned badge. */
export function badgeShareTexts(
  translate: TranslateText, hasText: HasText, locale: string, badge: Achievement,
): BadgeShareTexts {
  const translateLabel = (label: TextLabel | null) => label && translateSeasonLabel(translate, label)
  const fact = translateLabel(badgeFact(badge, locale))
  const { key, season, level, levels } = badge

  const earnedLevel = highestLevel(badge)
  if (!earnedLevel) {
    const kicker = season ? translate('challenges.share.season', {}) : null
    return { kicker, title: translateSeasonLabel(translate, badgeName(badge)), fact }
  }
  const title = badgeReachedText(translate, hasText, locale, { ...earnedLevel, family: key })
  const familyTitle = translateLabel(badgeFamilyTitle({ family: key, levels: levels.length, season }))
  if (!familyTitle) return { kicker: null, title, fact }

  const repeatsTitle = familyTitle === title
  const kickerKey = repeatsTitle ? 'challenges.share.level' : 'challenges.badges.levelOf'
  return { kicker: translate(kickerKey, { family: familyTitle, level, levels: levels.length }), title, fact }
}

/*
 * Checks how badges are filtered and picked, and how their names, statuses, facts and share texts
 * read. A helper builds achievements from short lists of levels, and a few of these serve as
 * shared fixtures. The functions under test mostly return labels, which are translated here so
 * that the expectations hold the words a reader sees. The expected strings therefore depend on the
 * wording of the loaded texts as well as on the logic.
 */
import { beforeAll, expect, test } from 'vitest'
import type { Achievement, EarnedBadge } from '@contract/records'
import { loadFallbackTexts, translator } from '@/i18n'
import { translateSeasonLabel, type TextLabel } from '../texts/textLabels'
import { filterBadges, newestFreshBadge, topLevelPerFamily } from './badges'
import { badgeFact, badgeName, badgeReachedText, badgeShareTexts, badgeStatus, newBadgesTitle } from './badgeTexts'

// The tables of cases below hold only badges and expected strings, so nothing is translated before
// this has run.
beforeAll(loadFallbackTexts)

const { t, te } = translator
const text = (label: TextLabel | null) => label && translateSeasonLabel(t, label)

/** A badge whose levels are written as key, target and the day on which it was earned, if it was. */
function badge(key: string, levels: [string, number, string?][], fields: Partial<Achievement> = {}) {
  // Counts the dated levels, so these must come first in the list. `books` has two of them, which
  // gives level 2 and the target of the third, 50. If every level is earned, there is no next one
  // and the target becomes 0.
  const level = levels.filter(([, , earnedAt]) => earnedAt).length
  return {
    key, family: key, level, earned: level > 0, progress: 0, target: levels[level]?.[1] ?? 0, fact: null, season: null,
    levels: levels.map(([key, target, earnedAt = null]) => ({ key, target, earnedAt })),
    ...fields,
  } as Achievement
}

const books = (fields?: Partial<Achievement>) =>
  badge('books', [['books_10', 10, '2025-01-01'], ['books_25', 25, '2025-03-01'], ['books_50', 50]], fields)
/**
 * The fact equals the target of the level reached, 10. It would be left out as a repetition if
 * `hours` weren't in `factAlwaysShown`.
 */
const hours = badge('hours', [['hours_10', 10, '2025-02-01'], ['hours_100', 100]], { fact: 10 })
const streak = badge('streak', [['streak_7', 7, '2025-01-01'], ['streak_30', 30]], { fact: 9 })
const scanner = badge('scanner', [['scanner', 1, '2025-02-02']])
/**
 * The only level is earned, so the helper would set the target to 0. The override supplies the 5
 * in "4 of 5 tasks done".
 */
const winter = badge('season_winter_2025', [['season_winter_2025', 3, '2025-02-20']], {
  season: 'winter', seasonYear: 2025, fact: 4, target: 5,
})

// 40 of 100 is just enough and 39 isn't. The badge at level 3 has no next level, and a target of 0
// counts as no progress.
test('lists badges from 40% of the next level as "almost", the closest first', () => {
  const at = (progress: number, fields: Partial<Achievement> = {}) => books({ progress, target: 100, ...fields })
  const [half, most, enough] = [at(50), at(90), at(40)]
  const others = [at(39), at(0), at(90, { level: 3 }), at(0, { target: 0 })]
  expect(filterBadges([half, ...others, most, enough], 'almost')).toEqual([most, half, enough])
})

test('finds the badge whose level was earned last', () => {
  const badges = [hours, books(), winter]
  expect(newestFreshBadge(badges, new Set(['hours', 'books']))).toBe('books')
  expect(newestFreshBadge(badges, new Set())).toBeNull()
})

// Both dates are equal, and only a greater value replaces the maximum. The levels are searched
// from the highest down, so `books_25` is met first and stays.
test('names the highest of several new levels that an import has earned at once', () => {
  const importedBooks = badge('books', [['books_10', 10, '2025-03-01'], ['books_25', 25, '2025-03-01'], ['books_50', 50]])
  expect(text(badgeStatus(importedBooks, true))).toBe('New · 25 books')
})

test('keeps only the highest level of each family', () => {
  const earned = (family: string, level: number) => ({ family, level }) as EarnedBadge
  // Level 0 never exceeds the starting value, which drops `hours`. The second `books` entry
  // replaces the first but keeps its place in the map, so it still precedes `streak`.
  expect(topLevelPerFamily([earned('books', 1), earned('hours', 0), earned('streak', 1), earned('books', 2)]))
    .toEqual([earned('books', 2), earned('streak', 1)])
})

// A fact of 31 exceeds the 25 of the level reached and is shown, while 25 is left out.
test.each([
  ['a badge with levels', books({ progress: 31, fact: 31 }), 'Books', '31 of 50', '31 books finished so far'],
  ['a badge whose fact would only repeat its level', books({ progress: 25, fact: 25 }), 'Books', '25 of 50', null],
  ['a badge whose fact counts something other than its levels', hours, 'Hours', '0 of 100', 'Read in 10 sessions'],
  ['the streak badge', streak, 'Streak', '0 of 30', 'A whole week of reading every day'],
  ['a badge without levels', scanner, 'Scanner', 'earned', 'Added a book with the scanner'],
  ['a season badge', winter, 'Winter 2025', 'earned', '4 of 5 tasks done'],
  ['a badge without progress', badge('pages', [['pages_1000', 1000], ['pages_5000', 5000]]), 'Pages', 'not yet', null],
])('shows the name, status and fact of %s', (_, achievement, name, status, fact) => {
  expect([badgeName(achievement), badgeStatus(achievement), badgeFact(achievement, 'en')].map(text))
    .toEqual([name, status, fact])
})

// The season badge is at its top level, yet a new level takes precedence over "earned".
test('names the new level of a badge that the reader hasn\'t seen yet', () => {
  expect([books(), winter].map(fresh => text(badgeStatus(fresh, true)))).toEqual(['New · 25 books', 'New · Winter 2025'])
})

test('describes what the reader did for a level', () => {
  // A target above 1 gives a counted text if the family has one. Otherwise the name of the level
  // is used, as for `first_book` with its target of 1.
  const reached = (key: string, family: string, target: number) => badgeReachedText(t, te, 'en', { key, family, target })
  expect(reached('pages_1000', 'pages', 1000)).toBe('1,000 pages read')
  expect(reached('first_book', 'books', 1)).toBe('First book')
  expect(reached('bingo_full', 'bingo', 5)).toBe('Full card')

  const news = [{ key: 'buddy' }, { key: 'scanner' }] as EarnedBadge[]
  expect([text(newBadgesTitle(news)), text(newBadgesTitle(news.slice(1)))]).toEqual(['2 new badges', 'Scanner'])
})

// The line above the title names the family and level only if there are several levels. For "Night
// owl", the family and the title read the same, so that line gives just the level.
test.each([
  ['Winter 2025', 'Season badge', winter],
  ['25 books read', 'Books · level 2 of 3', books()],
  ['Scanner', null, scanner],
  ['Bingo line', 'Bingo · level 1 of 2', badge('bingo', [['bingo_line', 1, '2025-01-01'], ['bingo_full', 12]])],
  ['Night owl', 'Level 1 of 2', badge('night_owl', [['night_owl', 1, '2025-01-01'], ['night_owl_10', 10]])],
])('writes "%s" on the share image of a badge, below "%s"', (title, kicker, achievement) => {
  expect(badgeShareTexts(t, te, 'en', achievement)).toMatchObject({ kicker, title })
})

/*
 * Checks the heading, weekly target and progress rows of shared reads against the fallback texts.
 * Each case overrides fields of one default buddy read.
 */
import { beforeAll, expect, test } from 'vitest'
import type { ReadCard } from '@contract/records'
import { loadFallbackTexts, translator } from '@/i18n'
import { cardHeading, cardRows, weeklyTargetText } from './readCard'

// The expected strings come from these texts, so they must be loaded before the first test.
beforeAll(loadFallbackTexts)

const people = ['Mara', 'Ines', 'Jonas'].map(displayName => ({ displayName }))
/**
 * Index 0 is the reader shown as "You". `fields` come last, so they override the defaults.
 */
const reader = (index: number, fields: object = {}) =>
  ({ me: index === 0, person: people[index], chapter: 4, fraction: 0.2, finished: false, reached: true, ...fields })

const card = (fields: object) => ({
  kind: 'buddy', partners: people.slice(1), readers: [reader(0), reader(1, { finished: true }), reader(2)],
  week: 2, weeks: 6, startsOn: '2025-03-07', targetChapter: 8, targetPage: 90, ...fields,
}) as unknown as ReadCard

/**
 * The default readers remain in the card, though the club rows don't list them. The average of 7.5
 * appears as 8.
 */
const club = {
  kind: 'club', clubName: 'Slow Readers', weekFrom: 5, weekTo: 8, averageChapter: 7.5, averageFraction: 0.4,
}

// Week 0 shows the start date instead of chapters, and a finished read has an empty target.
test.for([
  ['Buddy read with Ines and Jonas', 'This week: up to chapter 8 (p. 90)', 'You ch. 4, Ines done, Jonas ch. 4', {}],
  ['Buddy read', 'This week: up to chapter 8', '', { targetPage: null, partners: [], readers: [] }],
  ['Buddy read', 'You read freely, without a weekly goal', '', { targetChapter: null, partners: [], readers: [] }],
  ['Buddy read with Ines and Jonas', '', 'You ch. 4, Ines done, Jonas ch. 4', { finished: true }],
  ['Read-along: Slow Readers', 'Week 2 of 6: chapters 5 to 8', 'You on track, Club avg. 8', club],
  ['Read-along: Slow Readers', 'Starts 7 March', 'You on track, Club avg. 8', { ...club, week: 0 }],
] as const)('a shared read has the heading %j, the week %j and the progress %j', ([heading, week, rows, fields]) => {
  const read = card(fields)
  const { t, locale } = translator
  expect(cardHeading(t, locale.value, read)).toBe(heading)
  expect(weeklyTargetText(t, locale.value, read)).toBe(week)
  expect(cardRows(t, read).map(({ name, label }) => `${name} ${label}`).join(', ')).toBe(rows)
})

/*
 * Checks the texts of a shared read against the real English and German translations. A default
 * card describes a running read with three readers, and each row overrides only the fields that
 * matter to its case. The functions get the translator as an argument, so no component is mounted.
 */
import { afterEach, beforeAll, expect, test } from 'vitest'
import type { GroupRead, ReadCard } from '@contract/records'
import { loadFallbackTexts, translator } from '@/i18n'
import { goalLineCaption, lockedChaptersText, compareWithPartner, weekTitle, readersAndWeek } from './readTexts'

beforeAll(loadFallbackTexts)
// The translator is shared by all tests here, so German must not carry over to a test that expects
// English.
afterEach(() => translator.setLocale('en'))

const { t, locale } = translator

/**
 * Mara is the reader in all cards, and everyone else counts as a partner.
 */
const reader = (displayName: string, chapter: number) => ({ me: displayName === 'Mara', person: { displayName }, chapter })
const card = (fields: object) => ({
  readers: [reader('Mara', 7), reader('Sophie', 9), reader('Jonas', 1)], week: 2, weeks: 7, startsOn: '2025-03-03',
  targetChapter: 12, kind: 'buddy', partners: [{}], ...fields,
}) as unknown as ReadCard

// Finishing hides the week and the goal although week 2 and chapter 12 are still set. In week 0
// the target chapter is not mentioned yet.
test.for([
  [{}, 'you and Sophie and Jonas · week 2 of 7', 'This week: up to chapter 12', 'The line is the weekly goal.'],
  [{ week: 0 }, 'you and Sophie and Jonas · starts Monday, 3 March 2025', 'Not started yet', ''],
  [{ finished: true }, 'you and Sophie and Jonas', 'Progress', ''],
  [{ targetChapter: null, readers: [reader('Mara', 7)] }, 'you · week 2 of 7', 'Progress', 'You read freely.'],
] as const)('a shared read with the fields %o is described as %j', ([fields, line, title, goal]) => {
  expect([readersAndWeek(t, locale.value, card(fields)), weekTitle(t, card(fields)), goalLineCaption(t, card(fields))])
    .toEqual([line, title, goal])
})

test('German dates keep their capital letters inside a sentence', async () => {
  await translator.setLocale('de')
  expect(readersAndWeek(t, locale.value, card({ week: 0 }))).toContain('Montag, 3. März 2025')
})

test.for([
  [10, 'You are 1 chapter ahead of Sophie.'],
  [9, 'You and Sophie are at the same point.'],
  [7, 'Sophie is 2 chapters ahead.'],
] as const)('a reader at chapter %i is compared with a partner at chapter 9: %s', ([chapter, text]) => {
  // At chapter 7 the distance to 9 is 2, and the text names Sophie as the one ahead.
  expect(compareWithPartner(t, card({ readers: [reader('Mara', chapter), reader('Sophie', 9)] }))).toBe(text)
  expect(compareWithPartner(t, card({ readers: [reader('Mara', chapter)] }))).toBe('')
})

// A missing end means one chapter. From 4, an end of 5 is a pair, and 9 is a range.
test.for([
  [null, null, null], [4, null, 'Chapter 4'], [4, 5, 'Chapters 4 and 5'], [4, 9, 'Chapters 4 to 9'],
] as const)('chapters locked from %j to %j are described as %j', ([lockedFrom, lockedTo, text]) => {
  expect(lockedChaptersText(t, { lockedFrom, lockedTo } as GroupRead)).toBe(text)
})

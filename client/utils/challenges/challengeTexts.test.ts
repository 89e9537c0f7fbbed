/*
 * Checks the labels for challenges by translating them with the fallback texts, so a wrong key,
 * parameter or plural form shows up as a wrong sentence. The texts have to be loaded before the
 * first test, because `text` translates with the shared translator. The choice of startable
 * challenges and the data for participants and charts are compared directly.
 */
import { beforeAll, expect, test } from 'vitest'
import type { ChallengeSummary, SeasonTask } from '@contract/records'
import { loadFallbackTexts, translator } from '@/i18n'
import { translateLabel, type TextLabel } from '../texts/textLabels'
import {
  challengeSubtitle, challengeTitle, countForecast, monthBars, participantsSummary, seasonTaskProgress, seasonTaskText,
} from './challengeTexts'
import { startableChallenges } from './startableChallenges'

beforeAll(loadFallbackTexts)

const text = (label: TextLabel) => translateLabel(translator.t, label)
/**
 * Each case names only the fields that matter to it. The rest describes an active challenge with 5
 * of 12 books.
 */
const challenge = (fields: Partial<ChallengeSummary>) =>
  ({ kind: 'count', title: '', year: 2025, done: 5, total: 12, status: 'active', ...fields }) as ChallengeSummary

// A total of 0 means that there is no goal, and then the number of books read selects singular or
// plural. A bingo without `lines` counts as having no full line.
test.each<[Partial<ChallengeSummary>, string, string]>([
  [{ onTrack: true }, '12 books in 2025', '5 of 12 · on track'],
  [{ total: 0, done: 3 }, 'Books in 2025', '3 books read'],
  [{ total: 0, done: 1 }, 'Books in 2025', '1 book read'],
  [{ kind: 'abc', status: 'completed' }, 'ABC challenge', '5 of 12 · completed'],
  [{ kind: 'color', title: 'Rainbow' }, 'Rainbow', '5 of 12 colours'],
  [{ kind: 'bingo', template: 'season' }, 'Winter bingo', '5 of 12 · no full line'],
  [{ kind: 'bingo', template: 'custom', lines: 2 }, 'Own bingo', '5 of 12 · 2 full lines'],
  [{ kind: 'bingo', template: 'classic', lines: 1 }, 'Bingo', '5 of 12 · 1 full line'],
])('a challenge with %j has the title "%s" and the subtitle "%s"', (fields, title, subtitle) => {
  expect(text(challengeTitle(challenge(fields), 'winter'))).toBe(title)
  expect(text(challengeSubtitle(challenge(fields)))).toBe(subtitle)
})

// The title depends only on `onTrack`, and the sentence below it only on the sign of `ahead`.
test.each([
  [true, 1, 'On track for 30 books', 'You are 1 book ahead of schedule'],
  [false, -2, 'Heading for 30 books', 'You are 2 books behind schedule'],
  [true, 0, 'On track for 30 books', 'You are exactly on schedule'],
])('describes the forecast if "on track" is %s and the reader is ahead by %d', (onTrack, ahead, title, sub) => {
  const forecast = countForecast({ onTrack, ahead, forecast: 30 })
  expect([text(forecast.title), text(forecast.sub)]).toEqual([title, sub])
})

// 90 of 60 minutes fill the bar only to 1, but the text keeps the real figures. A target of 0
// gives 0 instead of a division by zero.
test.each<[Partial<SeasonTask>, number, string]>([
  [{ key: 'minutes', progress: 90, target: 60 }, 1, '90 of 60'],
  [{ key: 'books', progress: 1, target: 4 }, 0.25, '1 of 4'],
  [{ key: 'books', progress: 1, target: 0 }, 0, '1 of 0'],
  [{ key: 'together' }, 0, 'Buddy read or club'],
  [{ key: 'together', running: true }, 0.5, 'Buddy read or club · running'],
  [{ done: true, bookTitle: 'Emma', doneOn: '2025-03-01' }, 1, 'Done: Emma'],
  [{ done: true, doneOn: '2025-03-01' }, 1, 'Done on 2025-03-01'],
])('a season task with %j has the progress %d and the text "%s"', (fields, progress, status) => {
  const task = { progress: 0, target: 1, done: false, running: false, bookTitle: null, ...fields } as SeasonTask
  // The date is passed through unformatted, so the expected text doesn't depend on a locale.
  expect([seasonTaskProgress(task), text(seasonTaskText(task, day => day))]).toEqual([progress, status])
})

test('doesn\'t offer bingo cards already in progress or unavailable challenges', () => {
  const card = (template: 'season' | 'classic') => ({ kind: 'bingo' as const, template })
  // The result follows the order of `challengeKinds`, not that of the available kinds, so `abc`
  // comes before the bingo card.
  expect(startableChallenges(['bingo', 'abc'], [card('season')])).toEqual([{ kind: 'abc' }, card('classic')])
  expect(startableChallenges(['bingo', 'abc'], [card('season'), card('classic')])).toEqual([{ kind: 'abc' }])
  expect(startableChallenges(['color'], [])).toEqual([{ kind: 'color' }])
})

test('names only the first three participants of a challenge', () => {
  // The index serves as the number of books, so Ana has 0 and Dirk 3. Dirk is counted but not
  // named.
  const participants = ['Ana', 'Bo', 'Cleo', 'Dirk'].map((displayName, done) => ({ user: { displayName }, done, total: 5 }))
  expect(participantsSummary(participants, 'en'))
    .toEqual({ names: 'Ana, Bo and Cleo', count: 4, detail: 'Ana 0/5 · Bo 1/5 · Cleo 2/5' })
})

test('the chart of a year has a bar for every month, with a figure if books were read', () => {
  // Only January and February have a figure here. The other ten months are filled up with 0.
  const bars = monthBars([0, 2], 'en')
  expect(bars.map(({ label }) => label).join('')).toBe('JFMAMJJASOND')
  expect(bars.slice(0, 3).map(({ values: [books], top }) => [books, top])).toEqual([[0, ''], [2, '2'], [0, '']])
})

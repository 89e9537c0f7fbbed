import { expect, test } from 'vitest'
import { clampReviewText, fitInsertion, toggleMoodPick, toggleWarningPick } from './reviewDraft'

test.for([
  ['a'.repeat(999), 999, false],
  ['🌙'.repeat(1000), 1000, true],
  ['🌙'.repeat(1001), 1000, true],
] as const)('limits a text to 1000 characters, and counts an emoji as one', ([text, length, atMax]) => {
  const clamped = clampReviewText(text)
  expect([...clamped.text]).toHaveLength(length)
  expect(clamped.atMax).toBe(atMax)
})

test.for([
  ['insertion into a full review', 'abX|cde', 'ab|cde'],
  ['insertion that fits in part', 'ab🌙🌙Y|cd', 'ab🌙|cd'],
  ['insertion that fits completely', 'ab|c', 'ab|c'],
] as const)('text inserted into a review is shortened to fit: %s', ([, typed, expected]) => {
  const fitted = fitInsertion(typed.replace('|', ''), typed.indexOf('|'), 5)
  expect(`${fitted.text.slice(0, fitted.caret)}|${fitted.text.slice(fitted.caret)}`).toBe(expected)
})

test('adds a fourth mood only after another one is removed', () => {
  const three = toggleMoodPick(['dark', 'tense'], 'funny')
  expect(toggleMoodPick(three, 'sad')).toEqual(['dark', 'tense', 'funny'])
  expect(toggleMoodPick(toggleMoodPick(three, 'tense'), 'sad')).toEqual(['dark', 'funny', 'sad'])
})

test('resets the strength of a topic that is removed and added again', () => {
  const without = toggleWarningPick([{ topic: 'war', strength: 'heavy' }, { topic: 'abuse', strength: 'moderate' }], 'war')
  expect(toggleWarningPick(without, 'war'))
    .toEqual([{ topic: 'abuse', strength: 'moderate' }, { topic: 'war', strength: 'light' }])
})

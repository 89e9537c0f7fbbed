import { expect, test } from 'vitest'
import { clampReviewText, toggleMoodPick, toggleWarningPick } from './reviewDraft'

test.for([
  ['a'.repeat(999), 999, false],
  ['🌙'.repeat(1000), 1000, true],
  ['🌙'.repeat(1001), 1000, true],
] as const)('limits a text to 1000 characters, and counts an emoji as one', ([text, length, atMax]) => {
  const clamped = clampReviewText(text)
  expect([...clamped.text]).toHaveLength(length)
  expect(clamped.atMax).toBe(atMax)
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

import { expect, test } from 'vitest'
import { clampReviewText, fitInsertion, toggleMoodPick, toggleWarningPick } from './reviewDraft'

test.for([
  ['a'.repeat(999), 999, false],
  ['🌙'.repeat(1000), 1000, true],
  ['🌙'.repeat(1001), 1000, true],
] as const)('a text is measured in characters, not in the units that store them', ([text, length, atMax]) => {
  const clamped = clampReviewText(text)
  expect([...clamped.text]).toHaveLength(length)
  expect(clamped.atMax).toBe(atMax)
})

test.for([
  ['a full text takes nothing more', 'abX|cde', 'ab|cde'],
  ['a pasted text loses its own end', 'ab🌙🌙Y|cd', 'ab🌙|cd'],
  ['what fits stays', 'ab|c', 'ab|c'],
] as const)('%s', ([, typed, kept]) => {
  const fitted = fitInsertion(typed.replace('|', ''), typed.indexOf('|'), 5)
  expect(`${fitted.text.slice(0, fitted.caret)}|${fitted.text.slice(fitted.caret)}`).toBe(kept)
})

test('a fourth mood waits until another one goes', () => {
  const three = toggleMoodPick(['dark', 'tense'], 'funny')
  expect(toggleMoodPick(three, 'sad')).toEqual(['dark', 'tense', 'funny'])
  expect(toggleMoodPick(toggleMoodPick(three, 'tense'), 'sad')).toEqual(['dark', 'funny', 'sad'])
})

test('a topic that comes back has forgotten its strength', () => {
  const without = toggleWarningPick([{ topic: 'war', strength: 'heavy' }, { topic: 'abuse', strength: 'moderate' }], 'war')
  expect(toggleWarningPick(without, 'war'))
    .toEqual([{ topic: 'abuse', strength: 'moderate' }, { topic: 'war', strength: 'light' }])
})

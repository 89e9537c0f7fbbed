/*
 * Checks the functions that a review draft passes through while it is typed, merged with a newer
 * posted review and edited by toggles. The merge tests leave out `sent`, so `previous` takes its
 * place. The caret tests use merged texts written by hand, so they need to be adapted too if
 * paragraphs are joined in another way.
 */
import { expect, test } from 'vitest'
import type { BookReview } from '@contract/records'
import {
  clampReviewText, emptyReviewDraft, findCaretAfterMerge, mergeReviewEdits, toggleMoodPick,
  toggleWarningPick,
} from './reviewDraft'

// Each moon takes two UTF-16 units, so 1000 of them have a `length` of 2000 and still fit. At
// exactly 1000, `atMax` is already true although nothing is cut.
test.for([
  ['a'.repeat(999), 999, false],
  ['🌙'.repeat(1000), 1000, true],
  ['🌙'.repeat(1001), 1000, true],
] as const)('limits a text to 1000 characters, and counts an emoji as one', ([text, length, atMax]) => {
  const clamped = clampReviewText(text)
  expect([...clamped.text]).toHaveLength(length)
  expect(clamped.atMax).toBe(atMax)
})

// Lines are compared after trimming, so `\r` and trailing spaces don't turn `Old.` or `Bad.` into
// new lines. The posted text keeps its own line breaks. In the last row, nothing was changed
// elsewhere, so the merge returns before it compares lines, and the deletion stands.
test.for([
  ['has new lines', 'Old.', 'Old.\n\nMine.\n\nMine.', 'Old.\n\nNew.', 'Mine.\n\nMine.\n\nOld.\n\nNew.'],
  ['was begun without a posted text', '', 'Mine.', 'New.', 'Mine.\n\nNew.'],
  ['has lines that were changed elsewhere', 'Odl.\n\nBad.', 'Odl.\n\nBad.\n\nMine.', 'Old.', 'Mine.\n\nOld.'],
  ['has other line breaks', 'Old.\r\n\r\nBad.', 'Old.\n \nBad. \n\n\nMine.', 'Old.\r\n\r\nOk.', 'Mine.\n\nOld.\r\n\r\nOk.'],
  ['has single line breaks', 'Odl.\nBad.', 'Odl.\nMine.\nToo.', 'Old.', 'Mine.\nToo.\n\nOld.'],
  ['is blank', '', ' \n\n', 'New.', 'New.'],
  ['belongs to a review whose text was deleted elsewhere', 'Old.', 'Old.\n\nMine.', '', 'Mine.'],
  ['has lost a line of a text that is still posted', 'Old.\n\nBad.', 'Old.', 'Old.\n\nBad.', 'Old.'],
] as const)('merges the posted text into a draft that %s', ([, previous, draft, posted, expected]) => {
  const review = (text: string) => ({ ...emptyReviewDraft(), text })
  expect(mergeReviewEdits(review(draft), review(previous), review(posted)).text).toBe(expected)
})

// The bar marks the caret. In the second row, caret 12 is 6 characters into a line that starts at
// 6. The line starts at 0 after the merge, so the result is 6. If the line is gone, the caret goes
// to the end.
test.for([
  ['a draft that is all new', 'I love |it', 'I love |it\n\nNew.'],
  ['a new paragraph that moves up', 'Old.\n\nI love| it', 'I love| it\n\nNew.'],
  ['a paragraph that moves down', 'Ol|d.', 'New.\n\nOl|d.'],
  ['a paragraph that was deleted elsewhere', 'Ol|d.', 'New.|'],
] as const)('keeps the caret in place after merging %s', ([, text, merged]) => {
  const caret = findCaretAfterMerge(text.replace('|', ''), text.indexOf('|'), merged.replace('|', ''))
  expect(caret).toBe(merged.indexOf('|'))
})

type Fields = Partial<BookReview>

// A draft with new text stays at `friends` even if the posted review is now for everyone, while a
// draft without changes follows the posted one.
test.for<[string, Fields, Fields, Fields]>([
  ['made public before a private text was posted',
    { visibility: 'everyone' }, { text: 'New.', visibility: 'private' }, { visibility: 'private' }],
  ['made public before the posted review was made private',
    { visibility: 'everyone' }, { visibility: 'private' }, { visibility: 'private' }],
  ['written for friends before the review was made public',
    { text: 'Mine.' }, { text: 'New.', visibility: 'everyone' }, { visibility: 'friends' }],
  ['unchanged when the review was made public', {}, { text: 'New.', visibility: 'everyone' }, { visibility: 'everyone' }],
  ['made public while the posted review stayed the same', { visibility: 'everyone' }, {}, { visibility: 'everyone' }],
  ['marked as a spoiler', { text: 'Mine.', spoiler: true }, { text: 'New.' }, { spoiler: true }],
  ['written before a spoiler was posted', { text: 'Mine.' }, { text: 'New.', spoiler: true }, { spoiler: true }],
])('merging chooses a safe visibility and spoiler warning for a draft that was %s', ([, draftEdits, postedEdits, expected]) => {
  const previous = { ...emptyReviewDraft(), text: 'Old.' }
  const merged = mergeReviewEdits({ ...previous, ...draftEdits }, previous, { ...previous, ...postedEdits })
  expect(merged).toMatchObject(expected)
})

test('adds a fourth mood only after another one is removed', () => {
  const three = toggleMoodPick(['dark', 'tense'], 'funny')
  // A full list stays as it is, instead of losing its oldest mood.
  expect(toggleMoodPick(three, 'sad')).toEqual(['dark', 'tense', 'funny'])
  expect(toggleMoodPick(toggleMoodPick(three, 'tense'), 'sad')).toEqual(['dark', 'funny', 'sad'])
})

test('resets the strength of a topic that is removed and added again', () => {
  const without = toggleWarningPick([{ topic: 'war', strength: 'heavy' }, { topic: 'abuse', strength: 'moderate' }], 'war')
  expect(toggleWarningPick(without, 'war'))
    .toEqual([{ topic: 'abuse', strength: 'moderate' }, { topic: 'war', strength: 'light' }])
})

// @vitest-environment happy-dom
import { mount } from '@vue/test-utils'
import { expect, test, vi } from 'vitest'
import type { Mood, Pace } from '@contract/keys'
import { emptyReviewDraft } from '@/utils/reading/reviewDraft'
import ReviewText from './ReviewText.vue'
import { moodSummary } from './reviewTexts'
import { findTopics, firstTopics } from './warningTopics'

const lastWord = (key: string) => key.split('.').at(-1) ?? ''
/**
 * Gives labels a capital, as in "Dark", so that the test notices whether the summary lowers the
 * later ones. "MoodNone" keeps its inner capital because that text is returned as translated.
 */
const capital = (key: string) => lastWord(key).replace(/^./, letter => letter.toUpperCase())

test.for<[Mood[], Pace | null, string]>([
  [['dark', 'funny', 'tense'], 'slow', 'Dark, funny, tense'],
  [[], 'fast', 'Fast'],
  [[], null, 'MoodNone'],
])('summarizes the moods %j and the pace %s as "%s"', ([moods, pace, summary]) => {
  expect(moodSummary({ ...emptyReviewDraft(), moods, pace }, capital, 'en')).toBe(summary)
})

test('suggests the topics that others name first, and ignores unknown ones', () => {
  expect(firstTopics()).toEqual(['sexism', 'illness', 'death_grief', 'mental_distress'])
  // The cast gets an unknown key past the type check. It is dropped, the duplicates of `war` and
  // `illness` in the full list are skipped, and `sexism` fills the fourth place.
  expect(firstTopics(['violence', 'ghosts' as 'war', 'war', 'illness'])).toEqual(['violence', 'war', 'illness', 'sexism'])
})

test('finds a topic by its label, not by its key', () => {
  expect(findTopics(' VIO ', capital)).toEqual(['violence', 'sexual_violence'])
  // These labels contain no part of the key, so a match would prove that keys are searched.
  expect(findTopics('vio', topic => `Thema ${topic.length}`)).toEqual([])
})

// The columns are the case, the text in the field, the selection, the input and the text that
// should be inserted, with a limit of 5. "abc" leaves room for two moons, each counted as one
// character despite its two UTF-16 units. In "abcde", replacing the two selected characters makes
// room for "xy".
test.for([
  ['the part of a pasted text that fits', 'abc', [2, 2], '🌙🌙🌙', '🌙🌙'],
  ['a line break from Windows as one character', 'abc', [3, 3], '\r\nd', '\r\nd'],
  ['as many characters as were selected in a full text', 'abcde', [1, 3], 'xyz', 'xy'],
  ['no line break into a full text', 'abcde', [2, 2], null, undefined],
  ['no letter into a text above the limit', 'abcdef', [6, 6], 'x', undefined],
] as const)('the field for a review inserts %s', ([, modelValue, [start, end], data, expected]) => {
  const field = mount(ReviewText, { props: { modelValue, maxLength: 5, atMax: false, waiting: false } }).get('textarea')
  field.element.setSelectionRange(start, end)
  const execCommand = document.execCommand = vi.fn()
  const inputType = data === null ? 'insertLineBreak' : 'insertText'
  const event = new InputEvent('beforeinput', { inputType, data, cancelable: true })
  field.element.dispatchEvent(event)
  // If the field cancels the event, it has to insert the text itself, as the third argument of
  // `execCommand`; no call means that nothing was inserted. Otherwise the browser would insert
  // `data` unchanged.
  const insertedText = event.defaultPrevented ? execCommand.mock.lastCall?.at(2) : data
  expect(insertedText).toBe(expected)
})

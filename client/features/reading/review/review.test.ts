// @vitest-environment happy-dom
import { mount } from '@vue/test-utils'
import { beforeAll, expect, test } from 'vitest'
import type { Mood, Pace } from '@contract/keys'
import { loadFallbackTexts } from '@/i18n'
import { emptyReviewDraft } from '@/utils/reading/reviewDraft'
import ReviewText from './ReviewText.vue'
import { moodSummary } from './reviewTexts'
import { findTopics, firstTopics } from './warningTopics'

beforeAll(loadFallbackTexts)

const lastWord = (key: string) => key.split('.').at(-1) ?? ''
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
  expect(firstTopics(['violence', 'ghosts' as 'war', 'war', 'illness'])).toEqual(['violence', 'war', 'illness', 'sexism'])
})

test('finds a topic by its label, not by its key', () => {
  expect(findTopics(' VIO ', capital)).toEqual(['violence', 'sexual_violence'])
  expect(findTopics('vio', topic => `Thema ${topic.length}`)).toEqual([])
})

test('a long imported review shows a warning only after the reader tries to extend it', async () => {
  const text = 'a'.repeat(1200)
  const field = mount(ReviewText, { props: { modelValue: text, maxLength: 1200, atMax: false, waiting: false } })
  expect(field.text()).toContain('1,200 characters at most')
  const textarea = field.get('textarea')
  await textarea.setValue(`${text}b`)
  expect([textarea.element.value, field.get('[role="alert"]').text()]).toEqual([text, expect.stringMatching('Limit reached')])
  await textarea.setValue('Shorter.')
  expect(field.emitted('update:modelValue')?.at(-1)).toEqual(['Shorter.'])
  expect(field.find('[role="alert"]').exists()).toBe(false)
})

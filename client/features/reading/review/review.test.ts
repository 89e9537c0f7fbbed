import { expect, test } from 'vitest'
import type { Mood, Pace } from '@contract/keys'
import { emptyReviewDraft } from '@/utils/reading/reviewDraft'
import { moodSummary } from './reviewTexts'
import { findTopics, firstTopics } from './warningTopics'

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

import type { Mood, WarningTopic } from '@contract/keys'
import type { BookReview, ReviewWarning } from '@contract/records'
import { countCharacters, reviewTextMax } from '@contract/reviewLength'
import { mergeEdits } from '../mergeEdits'

export const maxMoods = 3

export const emptyReviewDraft = (): BookReview => ({
  rating: null,
  text: '',
  spoiler: false,
  moods: [],
  pace: null,
  drivenBy: null,
  visibility: 'friends',
  warnings: [],
})

export function clampReviewText(text: string, limit = reviewTextMax): { text: string, atMax: boolean } {
  const characters = [...text]
  return {
    text: characters.length > limit ? characters.slice(0, limit).join('') : text,
    atMax: characters.length >= limit,
  }
}

/** Whether a new import has completed a text that an earlier one cut off at the usual limit. */
export const isCompletedText = (cutText: string, text: string): boolean =>
  text !== cutText && text.startsWith(cutText) && countCharacters(cutText) === reviewTextMax

/** Updates a draft with a newer posted review, but keeps the fields that the reader has changed since `previous`. */
export function mergeReviewEdits(draft: BookReview, previous: BookReview, posted: BookReview): BookReview {
  const merged = mergeEdits(draft, previous, posted)
  const isTextEdited = draft.text !== previous.text
  if (!isTextEdited || !isCompletedText(previous.text, posted.text)) return merged
  // If the reader has changed the end of the cut text, the rest no longer fits.
  const lastCharacters = previous.text.slice(-20)
  if (!draft.text.endsWith(lastCharacters)) return merged
  return { ...merged, text: draft.text + posted.text.slice(previous.text.length) }
}

export function toggleMoodPick(moods: readonly Mood[], mood: Mood, max = maxMoods): Mood[] {
  if (moods.includes(mood)) return moods.filter(other => other !== mood)
  return moods.length < max ? [...moods, mood] : [...moods]
}

export function toggleWarningPick(warnings: readonly ReviewWarning[], topic: WarningTopic): ReviewWarning[] {
  const others = warnings.filter(warning => warning.topic !== topic)
  return others.length < warnings.length ? others : [...warnings, { topic, strength: 'light' }]
}

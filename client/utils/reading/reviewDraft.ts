import type { Mood, WarningTopic } from '@contract/keys'
import type { BookReview, ReviewWarning } from '@contract/records'
import { reviewTextMax } from '@contract/reviewLength'
import { stricterOf } from '@contract/visibility'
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

/**
 * Updates a draft with a newer posted review, but keeps what the reader has changed since `previous`. Pass a draft that
 * was sent without getting a response as `sent`, because it may have been posted.
 */
export function mergeReviewEdits(
  draft: BookReview, previous: BookReview, posted: BookReview, sent: BookReview = previous,
): BookReview {
  // If the sent draft has arrived, its fields are posted ones now, and no longer edits.
  const lastPosted = { ...previous, ...findPostedFields(sent, posted) }
  const merged = mergeEdits(draft, lastPosted, posted)
  const wasChangedElsewhere = posted.text !== lastPosted.text || posted.visibility !== lastPosted.visibility
  if (!wasChangedElsewhere) return merged

  const text = mergeTexts(draft.text, lastPosted.text, posted.text)
  const hasNewText = text !== posted.text
  const { visibility, spoiler } = hasNewText ? draft : merged
  // Neither version may become more public, or lose its spoiler warning.
  return { ...merged, text, visibility: stricterOf(visibility, posted.visibility), spoiler: spoiler || posted.spoiler }
}

function findPostedFields(sent: BookReview, posted: BookReview): Partial<BookReview> {
  const isPosted = ([field, value]: [string, unknown]) =>
    JSON.stringify(value) === JSON.stringify(posted[field as keyof BookReview])
  return Object.fromEntries(Object.entries(sent).filter(isPosted))
}

/** Adds the draft's new lines before the posted text, because readers wouldn't notice them below a long one. */
function mergeTexts(draft: string, previous: string, posted: string): string {
  if (posted === previous) return draft
  const knownLines = new Set([previous, posted].flatMap(splitLines))
  const newLines = splitLines(draft).filter(line => !line || !knownLines.has(line))
  const newText = newLines.join('\n').replace(/\n{3,}/g, '\n\n').trim()
  return [newText, posted].filter(Boolean).join('\n\n')
}

const splitLines = (text: string): string[] => text.split('\n').map(line => line.trim())

/** Finds the place where the reader was typing before another text was merged into theirs. */
export function findCaretAfterMerge(text: string, caret: number, mergedText: string): number {
  const isUnchangedBeforeCaret = mergedText.startsWith(text.slice(0, caret))
  if (isUnchangedBeforeCaret) return caret
  const lineStart = text.lastIndexOf('\n', caret - 1) + 1
  const [line] = text.slice(lineStart).split('\n')
  // The search finds the line break before the line. Its index is also where the line starts in `mergedText`, since the
  // line break added at the beginning shifts the text by one.
  const mergedLineStart = `\n${mergedText}\n`.indexOf(`\n${line}\n`)
  return mergedLineStart < 0 ? mergedText.length : mergedLineStart + caret - lineStart
}

export function toggleMoodPick(moods: readonly Mood[], mood: Mood, max = maxMoods): Mood[] {
  if (moods.includes(mood)) return moods.filter(other => other !== mood)
  return moods.length < max ? [...moods, mood] : [...moods]
}

export function toggleWarningPick(warnings: readonly ReviewWarning[], topic: WarningTopic): ReviewWarning[] {
  const others = warnings.filter(warning => warning.topic !== topic)
  return others.length < warnings.length ? others : [...warnings, { topic, strength: 'light' }]
}

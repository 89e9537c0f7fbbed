import type { Id } from '@contract/records'
import { maxImportedReviewLength } from '@contract/reviewLength'
import { stricterOf } from '@contract/visibility'
import type { ImportedRow, reviews } from '../db/schema'

type Columns = typeof reviews.$inferSelect
type Details = Pick<Columns, 'moods' | 'pace' | 'drivenBy'>

/** A review in an import file. Its texts or its details may be empty. */
export interface ImportedReview extends Details {
  text: string
  /** The text of a row on the TBR, which was written before the reading. */
  note: string
  spoiler: boolean
}

/** A review in a file that was imported before. */
export interface EarlierReview extends ImportedReview { workId: Id, importedAt: string }

/** A reading with its review in the file that is being imported. */
export interface ReviewedReading {
  id: Id
  workId: Id
  /** Whether the book was on the TBR before this import. */
  wasOnTbr: boolean
  review: ImportedReview
}

export interface StoredReview extends Details, Pick<Columns, 'text' | 'spoiler' | 'visibility' | 'imported'> {
  /** The id of the reading. */
  id: Id
  workId: Id
  /** Null if an import added the reading. */
  readingAddedAt: string | null
  postedAt: string
}

/** Whether the book is on the TBR and was never finished before. */
export const isUnread = ({ status, readings }: ImportedRow) =>
  status === 'tbr' && !readings.some(reading => reading.finishedOn)

export function reviewOfRow(row: ImportedRow): ImportedReview | null {
  const { review, spoiler = false, moods = [], pace = null, drivenBy = null } = row
  const [text, note] = isUnread(row) ? ['', review] : [review, '']
  const details = { moods, pace, drivenBy }
  return review || hasDetails(details) ? { text, note, spoiler: spoiler && review !== '', ...details } : null
}

const hasDetails = ({ moods, pace, drivenBy }: Details) => moods.length > 0 || pace !== null || drivenBy !== null

/** Takes the text from the first review that has one, and likewise the note and the details. */
export function mergeReviews(review: ImportedReview | null, other: ImportedReview | null): ImportedReview | null {
  if (!review || !other) return review ?? other
  const { moods, pace, drivenBy } = hasDetails(review) ? review : other
  const [text, note] = [review.text || other.text, review.note || other.note]
  return { text, note, spoiler: review.spoiler || other.spoiler, moods, pace, drivenBy }
}

/**
 * Adds what a stored review lacks, unless the reader has removed it. `otherReviews` are those of other readings of the
 * work, and `earlierReviews` are from earlier imports of the work.
 */
export function completeReview(
  stored: StoredReview, reading: ReviewedReading, otherReviews: StoredReview[], earlierReviews: EarlierReview[],
): StoredReview {
  const { review } = reading
  const removedReviews = findRemovedReviews(stored, otherReviews, earlierReviews)
  const text = stored.imported
    ? completeImportedText(stored.text, reading, earlierReviews)
    : completePostedText(stored.text, review.text, removedReviews)
  const hasNewText = text !== stored.text
  // Another file may mark an imported text as a spoiler, but never a text that the reader has posted.
  const marksStoredText = review.spoiler && stored.imported && includesLines(stored.text, review.text || review.note)
  const { moods, pace, drivenBy } = hasDetails(stored) || removedReviews.some(hasDetails) ? stored : review
  return {
    ...stored, text, moods, pace, drivenBy,
    spoiler: stored.spoiler || marksStoredText || (hasNewText && review.spoiler),
    // The reader may have posted stars for everyone, but not this text.
    visibility: hasNewText ? stricterOf(stored.visibility, 'friends') : stored.visibility,
  }
}

/** Returns the reviews that this reading may have had from an import until the reader posted another review. */
function findRemovedReviews(stored: StoredReview, otherReviews: StoredReview[], earlierReviews: EarlierReview[]) {
  const { imported, readingAddedAt, postedAt } = stored
  if (imported) return []
  return earlierReviews.filter(({ text, importedAt }) => {
    const wasImportedBetween = importedAt >= (readingAddedAt ?? '') && importedAt <= postedAt
    return wasImportedBetween && !otherReviews.some(other => includesParagraphs(other.text, text))
  })
}

/** Keeps the text that the reader has posted. If there is none, adds the imported one, unless the reader removed it. */
function completePostedText(postedText: string, importedText: string, removedReviews: ImportedReview[]): string {
  if (postedText) return postedText
  // After removing a note from the TBR, the reader may still want the text of a review.
  const wasTextRemoved = removedReviews.some(({ text, note }) => text !== '' || note === importedText)
  return wasTextRemoved ? '' : importedText
}

/** Keeps the stored text. A note from the TBR and the text of a review are joined, whichever was imported first. */
function completeImportedText(
  storedText: string, { review, wasOnTbr }: ReviewedReading, earlierReviews: ImportedReview[],
): string {
  if (!storedText) return joinNote(review.note, review.text)
  const isNote = wasOnTbr || [review, ...earlierReviews].some(({ note }) => note === storedText)
  if (isNote) return joinNote(storedText, review.text)
  const hasNote = earlierReviews.some(({ note }) => note && includesWords(storedText, note))
  return hasNote ? storedText : joinNote(review.note, storedText)
}

/** Puts a note before the text of a review, unless one of them already contains the other. */
function joinNote(note: string, text: string): string {
  if (!note || !text) return note || text
  if (includesParagraphs(note, text)) return note
  if (includesWords(text, note)) return text
  return [...`${note}\n\n${text}`].slice(0, maxImportedReviewLength).join('')
}

/** Whether a text includes another one as whole paragraphs. Otherwise, "ok" would also be found in "book". */
export const includesParagraphs = (text: string, paragraphs: string) =>
  paragraphs !== '' && `\n\n${text}\n\n`.includes(`\n\n${paragraphs}\n\n`)

/** Whether a text includes another one as whole lines, even if spaces or blank lines differ. */
const includesLines = (text: string, lines: string) => includesParagraphs(separateLines(text), separateLines(lines))

/** Puts one blank line between lines, and one space between words. */
const separateLines = (text: string) => text.replace(/\s+/g, space => space.includes('\n') ? '\n\n' : ' ')

/** Whether a text includes the words of another one, even if line breaks or punctuation differ. */
const includesWords = (text: string, words: string) => wordsOf(text).includes(wordsOf(words))

/** Returns the words and smileys of a text between single spaces, so that " ok " isn't found in " book ". */
const wordsOf = (text: string) => ` ${text.match(/[^\s\p{P}]+|(?<!\S)\p{P}+(?!\S)/gu)?.join(' ') ?? ''} `

import { sql, type SQL } from 'drizzle-orm'
import type { Id } from '@contract/records'
import { maxReviewLength } from '@contract/reviewLength'
import { now } from '../clock'
import { rows, sqlArray, type Db } from '../db'
import type { ImportedRow, reviews } from '../db/schema'

/** A review in an import file. Either its text or the other fields may be empty. */
export type ImportedReview = Pick<typeof reviews.$inferSelect, 'text' | 'spoiler' | 'moods' | 'pace' | 'drivenBy'>

export function reviewOfRow(row: ImportedRow): ImportedReview | null {
  const { review: text, spoiler = false, moods = [], pace = null, drivenBy = null } = row
  const review = { text, spoiler: spoiler && text !== '', moods, pace, drivenBy }
  return text || hasDetails(review) ? review : null
}

const hasDetails = ({ moods, pace, drivenBy }: ImportedReview) => moods.length > 0 || pace !== null || drivenBy !== null

/** Takes the text from the first review that has one, and likewise the moods, pace and what drives the book. */
export function mergeReviews(review: ImportedReview | null, other: ImportedReview | null): ImportedReview | null {
  if (!review || !other) return review ?? other
  const { text, spoiler } = review.text ? review : other
  const { moods, pace, drivenBy } = hasDetails(review) ? review : other
  return { text, spoiler, moods, pace, drivenBy }
}

/** Earlier versions cut off imported reviews after this many characters. */
const oldMaxLength = 1000

/** Completes reviews that an earlier import cut off, and returns the works whose reviews have changed. */
export async function completeCutReviews(tx: Db, reader: Id, books: { row: ImportedRow, workId: Id }[]): Promise<Id[]> {
  const longReviews = books.filter(({ row }) => row.review.length > oldMaxLength)
    .map(({ row: { review: text, spoiler = false }, workId }) => ({ work_id: workId, text, spoiler }))
  if (!longReviews.length) return []
  const completedReviews = await rows<{ workId: Id }>(tx, sql`
    update reviews set text = file_review.text, spoiler = reviews.spoiler or file_review.spoiler,
      updated_at = ${now().toISOString()}
    from json_to_recordset(${JSON.stringify(longReviews)}::json) as file_review (work_id uuid, text text, spoiler bool)
      join user_books on user_id = ${reader} and user_books.work_id = file_review.work_id
    where user_book_id = user_books.id and char_length(reviews.text) = ${oldMaxLength}
      and starts_with(file_review.text, reviews.text) and file_review.text <> reviews.text
    returning user_books.work_id as "workId"`)
  return completedReviews.map(({ workId }) => workId)
}

interface ReviewedReading {
  id: Id
  workId: Id
  review: ImportedReview | null
  /** Whether the file moves the book from the TBR, so that its stored review is a note from before the reading. */
  hasLeftTbr: boolean
}

/** Adds reviews, fills empty fields of stored ones, and returns the works whose reviews have changed. */
export async function saveReviews(tx: Db, reader: Id, readings: ReviewedReading[]): Promise<Id[]> {
  const fileReviews = readings.flatMap(({ id, workId, review }) =>
    review ? [{ ...review, user_book_id: id, work_id: workId, driven_by: review.drivenBy }] : [])
  if (!fileReviews.length) return []
  // Don't add a text twice: if another reading of the work already has it, use that reading.
  const readingWithSameText = sql`(
    select reviews.user_book_id from user_books join reviews on reviews.user_book_id = id
    where user_id = ${reader} and user_books.work_id = file_review.work_id
      and file_review.text <> '' and ${includesParagraphs(sql`reviews.text`, sql`file_review.text`)} limit 1)`
  const readingsFromTbr = readings.filter(({ hasLeftTbr }) => hasLeftTbr).map(({ id }) => id)
  const isNoteBeforeReading = sql`reviews.user_book_id = any(${sqlArray(readingsFromTbr, 'uuid')})`
  const takesText = sql`(reviews.imported and (reviews.text = '' or ${isNoteBeforeReading})
    and excluded.text <> '' and not ${includesParagraphs(sql`reviews.text`, sql`excluded.text`)})`
  const moment = now().toISOString()
  const changedReviews = await rows<{ workId: Id }>(tx, sql`
    insert into reviews (user_book_id, text, spoiler, moods, pace, driven_by, visibility, imported, created_at, updated_at)
    select distinct on (1) coalesce(${readingWithSameText}, file_review.user_book_id), text, spoiler, moods, pace,
      driven_by, 'friends', true, ${moment}::timestamptz, ${moment}::timestamptz
    from json_to_recordset(${JSON.stringify(fileReviews)}::json) as file_review
      (user_book_id uuid, work_id uuid, text text, spoiler bool, moods text[], pace text, driven_by text)
    on conflict (user_book_id) do update set
      text = case when ${takesText} then ${textWithNote} else reviews.text end,
      spoiler = reviews.spoiler or (${takesText} and excluded.spoiler),
      moods = case when ${takesDetails} then excluded.moods else reviews.moods end,
      pace = case when ${takesDetails} then excluded.pace else reviews.pace end,
      driven_by = case when ${takesDetails} then excluded.driven_by else reviews.driven_by end,
      updated_at = excluded.updated_at
    where ${takesText} or ${takesDetails}
    returning (select work_id from user_books where id = reviews.user_book_id) as "workId"`)
  return changedReviews.map(({ workId }) => workId)
}

const paragraphBreak = sql`E'\\n\\n'`

/** Whether a text includes another one as whole paragraphs. Otherwise, "ok" would also be found in "book". */
const includesParagraphs = (text: SQL, paragraphs: SQL) => sql`strpos(
  ${paragraphBreak} || ${text} || ${paragraphBreak}, ${paragraphBreak} || ${paragraphs} || ${paragraphBreak}) > 0`

/** Whether the text in the file begins with the stored note. "All good" doesn't begin with the note "Al". */
const continuesNote = sql`(starts_with(excluded.text, reviews.text)
  and substr(excluded.text, char_length(reviews.text) + 1, 1) !~ '[[:alnum:]]')`

/** The text in the file, after the stored note if the file doesn't repeat it. */
const textWithNote = sql`case
  when reviews.text = '' or ${continuesNote} or ${includesParagraphs(sql`excluded.text`, sql`reviews.text`)}
    then excluded.text
  else left(reviews.text || ${paragraphBreak} || excluded.text, ${maxReviewLength}) end`

/** Whether the stored review has no moods, pace or driver, but the one in the file (`excluded`) does. */
const takesDetails = sql`(
  reviews.moods = '{}' and reviews.pace is null and reviews.driven_by is null
  and (excluded.moods <> '{}' or excluded.pace is not null or excluded.driven_by is not null))`

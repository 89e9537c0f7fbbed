/*
 * Merges the reviews of imported rows into the reader's stored reviews. `saveReadings` first
 * stores the readings, whose ids the reviews refer to, then lets `completeCutReviews` lengthen cut
 * texts, and calls `saveReviews` last, so that it loads the lengthened texts. `saveReviews` picks
 * a stored or empty review for each reading, completes it and writes only what differs. Both
 * return work ids that may repeat, which the caller gathers in a set.
 */
import { isDeepStrictEqual } from 'node:util'
import { sql } from 'drizzle-orm'
import type { Id } from '@contract/records'
import { now } from '../clock'
import { rows, sqlArray, type Db } from '../db'
import { importJobs, reviews, userBooks, type ImportedRow } from '../db/schema'
import { instant } from '../records/jsonObject'
import {
  completeReview, includesParagraphs, reviewOfRow, type EarlierReview, type ReviewedReading, type StoredReview,
} from './importedReviews'

/** Earlier versions cut off imported reviews after this many characters. */
const oldMaxLength = 1000

/** Completes reviews that an earlier import cut off, and returns the works whose reviews have changed. */
export async function completeCutReviews(tx: Db, reader: Id, books: { row: ImportedRow, workId: Id }[]): Promise<Id[]> {
  // A shorter text can't continue a cut one. `length` counts an emoji as two or more and
  // `char_length` as fewer, so this filter may pass too many rows but misses none, and the query
  // decides.
  const longReviews = books.filter(({ row }) => row.review.length > oldMaxLength)
    .map(({ row: { review: text, spoiler = false }, workId }) => ({ work_id: workId, text, spoiler }))
  if (!longReviews.length) return []
  // Only a stored text of exactly 1000 characters that begins the file's text is replaced: 1000
  // characters grow to the file's 1400, but a text shortened to 990 stays. A spoiler mark is never
  // removed.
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

/** Adds and completes reviews, and returns the works whose reviews have changed. */
export async function saveReviews(tx: Db, reader: Id, jobId: Id, readings: ReviewedReading[]): Promise<Id[]> {
  if (!readings.length) return []
  const workIds = readings.map(({ workId }) => workId)
  const storedReviews = await loadStoredReviews(tx, reader, workIds)
  const earlierReviews = await loadEarlierReviews(tx, reader, jobId, workIds)
  const changedReviews = readings.flatMap(reading => {
    const reviewsOfWork = storedReviews.filter(({ workId }) => workId === reading.workId)
    // The same object serves as the starting point and for the comparison below, so an empty
    // review that gains nothing isn't written.
    const stored = findReviewToComplete(reviewsOfWork, reading) ?? emptyReview(reading)
    // Compares by identity, which works because `findReviewToComplete` returns an element of this
    // list. With an empty review, all stored ones count as others.
    const otherReviews = reviewsOfWork.filter(other => other !== stored)
    const earlierReviewsOfWork = earlierReviews.filter(({ workId }) => workId === reading.workId)
    const completed = completeReview(stored, reading, otherReviews, earlierReviewsOfWork)
    return isDeepStrictEqual(completed, stored) ? [] : completed
  })
  await writeReviews(tx, changedReviews)
  return changedReviews.map(({ workId }) => workId)
}

/** Returns the review of the reading, or of another one that already has this text, since no text is added twice. */
function findReviewToComplete(reviewsOfWork: StoredReview[], { id, review }: ReviewedReading) {
  // The reading's own review wins if it has the text, then the first other review that has it,
  // then the own review even without the text. If the file's "Loved it" is already stored with
  // another reading, that review is completed instead of a second one being added. The note is
  // compared only if the text is empty.
  const ownReview = reviewsOfWork.find(stored => stored.id === id)
  const hasSameText = ({ text }: StoredReview) => includesParagraphs(text, review.text || review.note)
  return ownReview && hasSameText(ownReview) ? ownReview : reviewsOfWork.find(hasSameText) ?? ownReview
}

/**
 * The id is that of the reading, since reviews are stored under `user_book_id`.
 */
const emptyReview = ({ id, workId }: ReviewedReading): StoredReview => ({
  id, workId, text: '', spoiler: false, moods: [], pace: null, drivenBy: null, visibility: 'friends', imported: true,
  readingAddedAt: null, postedAt: now().toISOString(),
})

/**
 * `readingAddedAt` stays null for imported readings. The order by `reread_index` makes the
 * earliest reading win when several reviews have the same text.
 */
const loadStoredReviews = (tx: Db, reader: Id, workIds: Id[]) => rows<StoredReview>(tx, sql`
  select user_book_id as id, work_id as "workId", text, spoiler, moods, pace, driven_by as "drivenBy", visibility,
    reviews.imported, case when not user_books.imported then ${instant(userBooks.createdAt)} end as "readingAddedAt",
    ${instant(reviews.updatedAt)} as "postedAt"
  from reviews join user_books on user_books.id = user_book_id
  where user_id = ${reader} and work_id = any(${sqlArray(workIds, 'uuid')})
  order by reread_index`)

/** Loads the reviews that other files had for these works. */
async function loadEarlierReviews(tx: Db, reader: Id, jobId: Id, workIds: Id[]): Promise<EarlierReview[]> {
  // The current job is left out, as its own texts would otherwise appear among the earlier ones.
  const earlierRows = await rows<{ workId: Id, importedAt: string, row: ImportedRow }>(tx, sql`
    select work_id as "workId", ${instant(importJobs.createdAt)} as "importedAt", "row"
    from import_rows join import_jobs on import_jobs.id = job_id
    where user_id = ${reader} and job_id <> ${jobId} and state = 'added' and work_id = any(${sqlArray(workIds, 'uuid')})`)
  return earlierRows.flatMap(({ workId, importedAt, row }) => {
    const review = reviewOfRow(row)
    return review ? [{ ...review, workId, importedAt }] : []
  })
}

async function writeReviews(tx: Db, changedReviews: StoredReview[]) {
  if (!changedReviews.length) return
  // Without `distinct on`, PostgreSQL would reject the statement, since `on conflict do update`
  // may not change a row twice. The update also leaves `imported` alone, so a review that the
  // reader wrote in the app doesn't turn into an imported one.
  const moment = sql`${now().toISOString()}::timestamptz`
  // Two rows of a file may complete the same review, so `distinct` keeps one of them. The time of a stored review
  // doesn't change, since it shows which imports came before the reader posted the review.
  await tx.execute(sql`
    insert into reviews
      (user_book_id, text, spoiler, moods, pace, driven_by, visibility, imported, created_at, updated_at)
    select distinct on (id)
      id, text, spoiler, moods, pace, "drivenBy", visibility, true, ${moment}, ${moment}
    from json_to_recordset(${JSON.stringify(changedReviews)}::json) as changed_review
      (id uuid, text text, spoiler bool, moods text[], pace text, "drivenBy" text, visibility text)
    on conflict (user_book_id) do update set text = excluded.text, spoiler = excluded.spoiler, moods = excluded.moods,
      pace = excluded.pace, driven_by = excluded.driven_by, visibility = excluded.visibility`)
}

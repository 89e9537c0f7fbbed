import { sql, type SQL, type SQLWrapper } from 'drizzle-orm'
import type { Book, BookBrief, UserBook } from '@contract/records'
import { localeOf } from '../account/locale'
import { userBooks, works } from '../db/schema'
import { hasOnlyImportedMoods, shownToOthers } from '../visibility'
import { instant, nullInt, jsonObject, roundedMinutes } from './jsonObject'

/** The id of the reader for whom a record is built; null for a guest with a link. */
export type Viewer = string | null

/** The joins that the record of a work needs. They follow `works` in the `from` clause of a query. */
export function viewerJoins(viewer: Viewer, owner: string | null = null): SQL {
  return sql`${titleJoins(viewer)} ${coverJoins(viewer, owner)}`
}

/** The joins for the title: the viewer's newest reading of the work (`mine`) and their language (`viewer`). */
export function titleJoins(viewer: Viewer): SQL {
  return sql`
    left join user_books mine on mine.user_id = ${viewer}::uuid and mine.work_id = works.id and mine.newest
    cross join (select (select ${localeOf(viewer)}) as locale) viewer`
}

/** The title of the viewer's own copy, else the title in their language. For a query with `titleJoins`. */
export const titleForViewer = sql<string>`coalesce(mine.title, ${titleIn(sql`viewer.locale`)})`

/** The title of a work in a language, else in English, else its main title. */
export function titleIn(locale: SQLWrapper) {
  return sql<string>`title_in(${locale}, works.titles, works.title)`
}

/**
 * The joins for the cover: the cover that the viewer chose (`chosen`) and those that they reported and no longer
 * want to see (`hidden`). In a shared bookcase, pass its `owner`, whose own photos then replace the covers.
 */
export function coverJoins(viewer: Viewer, owner: string | null = null): SQL {
  return sql`
    left join covers_chosen_by(${viewer}::uuid, ${owner}::uuid) chosen on chosen.work_id = works.id
    cross join (select (select covers_hidden_from(${viewer}::uuid)) as pictures) hidden`
}

const isHidden = sql`coalesce(chosen.picture_id, works.cover_id) = any(hidden.pictures)`

/** The address of the cover that the viewer sees. For a query with `works` and `coverJoins`. */
export const coverUrl = sql<string | null>`case
  when ${isHidden} then null
  when chosen.work_id is null then '/api/covers/' || works.cover_file
  when chosen.kind = 'photo' then '/api/cover-photos/' || chosen.file
  else '/api/covers/' || chosen.file end`
export const coverTint = sql<string | null>`case
  when ${isHidden} then null when chosen.work_id is null then works.cover_tint else chosen.tint end`

export const averageRating = sql<number | null>`(
  select round(avg(rating)::numeric, 1) from work_ratings where work_id = works.id and counts)`

/** The number of readers with the work on their shelves. Books that only their owner may see don't count. */
export function readerCount(workId: SQLWrapper) {
  return sql<number>`(select count(*) from user_books where work_id = ${workId} and newest and ${shownToOthers(sql`level`)})`
}

/** The record of a work with the title from the caller. For a query with `works` and `viewerJoins`. */
export const bookRecordWithTitle = (shownTitle: SQLWrapper) => jsonObject<Omit<Book, 'avoid'>>({
  id: works.id,
  title: shownTitle,
  authors: works.authorRefs,
  firstPublished: works.firstPublished,
  pages: works.pages,
  coverUrl,
  coverTint,
  isbn: works.isbn,
  averageRating,
  myStatus: sql`mine.status`,
  myUserBookId: sql`mine.id`,
})

/** The record of a work with the title that the viewer sees. For a query with `works` and `viewerJoins`. */
export const bookRecord = bookRecordWithTitle(titleForViewer)

/** The record of a work as a subquery, for queries without `works`. */
export function bookRecordById(workId: SQLWrapper, viewer: Viewer) {
  return sql<Book>`(select ${bookRecord} from works ${viewerJoins(viewer)} where works.id = ${workId})`
}

/** The tables of the `from` clause that `userBookRecord` and `bookBrief` need. */
export function userBooksWithJoins(viewer: Viewer, owner: string | null = null): SQL {
  return sql`user_books join works on works.id = user_books.work_id ${viewerJoins(viewer, owner)}`
}

/** Whether the book may appear in pictures to share. Books that only their owner may see must not. */
export const isShareable = sql<boolean>`(${shownToOthers(userBooks.level)})`

/** The percentage of a reading in this alias of `user_books`, or null if only its page is known. */
export const knownPercent = (reading: SQL) => sql<number | null>`case
  when ${reading}.total_pages is not null or ${reading}.progress_page = 0 or ${reading}.percent > 0
  then ${reading}.percent end`

/** The record of a reading, for a query from `userBooksWithJoins`. `position` is its index in the manual order. */
export function userBookRecord(position: SQLWrapper = nullInt) {
  return jsonObject<UserBook>({
    id: userBooks.id,
    book: bookRecord,
    status: userBooks.status,
    format: userBooks.format,
    // The reader may have lowered the page count below their position. The stored position stays, in case of a typo.
    progressPage: sql`least(user_books.progress_page, user_books.page_count)`,
    pageCount: userBooks.pageCount,
    percent: userBooks.percent,
    rating: userBooks.rating,
    startedOn: userBooks.startedOn,
    finishedOn: userBooks.finishedOn,
    rereadIndex: userBooks.rereadIndex,
    coverColor: userBooks.coverColor,
    private: userBooks.private,
    shareable: isShareable,
    position,
    genres: works.genres,
    tags: works.tags,
    hasReview: sql`user_books.id in (select user_book_id from reviews where not ${hasOnlyImportedMoods})`,
    minutesTotal: roundedMinutes(userBooks.secondsRead),
    secondsPerPage: userBooks.secondsPerPage,
    lastReadAt: instant(userBooks.lastReadAt),
    createdAt: instant(userBooks.createdAt),
    // If an import marks a book as DNF, `updated_at` stays the same, since it shows whether the reader edited the book.
    updatedAt: instant(sql`greatest(user_books.updated_at, user_books.gave_up_at)`),
  })
}

export const bookFormat = sql<string>`coalesce(user_books.format, 'paper')`

/** The first genre of a work, whose genres are stored in canonical order. */
export const mainGenre = sql<string>`coalesce(works.genres[1], 'other')`

/** The number of days from start to finish, including both. */
export const daysTaken = sql<number | null>`user_books.finished_on - user_books.started_on + 1`

/** The short record of a reading, for a query from `userBooksWithJoins`. */
export const bookBrief = jsonObject<BookBrief>({
  userBookId: userBooks.id,
  workId: works.id,
  title: titleForViewer,
  author: works.byline,
  coverUrl,
  coverTint,
  finishedOn: userBooks.finishedOn,
  rating: userBooks.rating,
  genre: mainGenre,
  pages: userBooks.totalPages,
  days: daysTaken,
  shareable: isShareable,
})

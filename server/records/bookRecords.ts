import { sql, type SQL, type SQLWrapper } from 'drizzle-orm'
import type { Book, BookBrief, UserBook } from '@contract/records'
import { userBooks, works } from '../db/schema'
import { shownToOthers } from '../visibility'
import { instant, nullInt, jsonObject } from './jsonObject'

/** The id of the reader for whom a record is built; null for a guest with a link. */
export type Viewer = string | null

/** What a record needs to show a work to one reader, to follow `works` in a query's `from`. */
export function viewerJoins(viewer: Viewer, owner: string | null = null): SQL {
  return sql`${titleJoins(viewer)} ${coverJoins(viewer, owner)}`
}

/** What the title alone needs: the reader's newest reading of the work (`mine`), and their language. */
export function titleJoins(viewer: Viewer): SQL {
  return sql`
    left join user_books mine on mine.user_id = ${viewer}::uuid and mine.work_id = works.id and mine.newest
    cross join (select (select locale_of(${viewer}::uuid)) as locale) viewer`
}

/** The title of a work as the viewer knows it, for a query with `titleJoins`: that of their own copy comes first. */
export const titleForViewer = sql<string>`coalesce(mine.title, ${titleIn(sql`viewer.locale`)})`

/** The title of a work for people who read in a language. */
export function titleIn(locale: SQLWrapper) {
  return sql<string>`title_in(${locale}, works.titles, works.title)`
}

/**
 * What the cover alone needs: the one that the reader chose (`chosen`) and those they reported and want to see no more
 * (`hidden`). In a shared bookcase `owner` says whose it is: their own photo is seen by everybody who sees the book.
 */
export function coverJoins(viewer: Viewer, owner: string | null = null): SQL {
  return sql`
    left join covers_chosen_by(${viewer}::uuid, ${owner}::uuid) chosen on chosen.work_id = works.id
    cross join (select (select covers_hidden_from(${viewer}::uuid)) as pictures) hidden`
}

const isHidden = sql`coalesce(chosen.picture_id, works.cover_id) = any(hidden.pictures)`

/** For a query with `works` and `coverJoins`. */
export const coverUrl = sql<string | null>`case
  when ${isHidden} then null
  when chosen.work_id is null then '/api/covers/' || works.cover_file
  when chosen.kind = 'photo' then '/api/cover-photos/' || chosen.file
  else '/api/covers/' || chosen.file end`
export const coverTint = sql<string | null>`case
  when ${isHidden} then null when chosen.work_id is null then works.cover_tint else chosen.tint end`

export const averageRating = sql<number | null>`(
  select round(avg(rating)::numeric, 1) from work_ratings where work_id = works.id and counts)`

/** How many readers have a work on their shelves; what only its owner sees does not count. */
export function readerCount(workId: SQLWrapper) {
  return sql<number>`(select count(*) from user_books where work_id = ${workId} and newest and ${shownToOthers(sql`level`)})`
}

/** For a query with `works` and `viewerJoins`, under the title that is given. */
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

/** For a query with `works` and `viewerJoins`. */
export const bookRecord = bookRecordWithTitle(titleForViewer)

/** One work as the viewer sees it, by an id that the query has elsewhere. */
export function bookById(workId: SQLWrapper, viewer: Viewer) {
  return sql<Book>`(select ${bookRecord} from works ${viewerJoins(viewer)} where works.id = ${workId})`
}

/** What `userBookRecord` and `bookBrief` are selected from. */
export function userBooksWithJoins(viewer: Viewer, owner: string | null = null): SQL {
  return sql`user_books join works on works.id = user_books.work_id ${viewerJoins(viewer, owner)}`
}

/** What only its reader sees stands on no picture that others get to see. */
export const isShareable = sql<boolean>`(${shownToOthers(userBooks.level)})`

/** For a query from `userBooksWithJoins`; `position` is the place in the manual order of the tab asked for. */
export function userBookRecord(position: SQLWrapper = nullInt) {
  return jsonObject<UserBook>({
    id: userBooks.id,
    book: bookRecord,
    status: userBooks.status,
    format: userBooks.format,
    // A copy may turn out to have fewer pages. The page is kept, since that number may be the mistake.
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
    hasReview: sql`user_books.id in (select user_book_id from reviews)`,
    minutesTotal: sql`(user_books.seconds_read + 30) / 60`,
    secondsPerPage: userBooks.secondsPerPage,
    lastReadAt: instant(userBooks.lastReadAt),
    createdAt: instant(userBooks.createdAt),
    updatedAt: instant(userBooks.updatedAt),
  })
}

/** Paper, unless the reader says otherwise. */
export const bookFormat = sql<string>`coalesce(user_books.format, 'paper')`

/** The first genre in canonical order, in which a work keeps them. */
export const mainGenre = sql<string>`coalesce(works.genres[1], 'other')`

/** From start to finish, both counted. */
export const daysTaken = sql<number | null>`user_books.finished_on - user_books.started_on + 1`

/** For a query from `userBooksWithJoins`. */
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

import { sql, type SQL, type SQLWrapper } from 'drizzle-orm'
import { visibilities, type Tab, type Visibility } from '@contract/keys'
import { audiences, isForEverybody, isForFriends, isForOthers, type Audience } from '@contract/visibility'
import { readerSettings, reviews, userBooks } from '../db/schema'
import type { Viewer } from '../records/bookRecords'

// SQL conditions for what a viewer may see. `viewer` is a reader's id, or null for a guest with a link. The level of a
// book is in `user_books.level`, which triggers keep up to date.

/** Whether the viewer may see a person: not if the account waits for erasure, or if one has blocked the other. */
export function seesPerson(viewer: Viewer, person: SQLWrapper): SQL {
  return sql`(${person} = ${viewer}::uuid or (
    ${person} not in (select id from users where erasure_at is not null)
    and ${person} not in (
      select blocked_id from blocks where user_id = ${viewer}::uuid
      union all select user_id from blocks where blocked_id = ${viewer}::uuid)))`
}

export function isFriend(viewer: Viewer, person: SQLWrapper): SQL {
  return sql`${person} in (select friend_id from friendships where user_id = ${viewer}::uuid)`
}

const isInAudience: Record<Audience, (viewer: Viewer, owner: SQLWrapper) => SQL> = {
  everybody: () => sql`true`,
  friends: isFriend,
  nobody: () => sql`false`,
}

// Levels are literals instead of parameters, so that PostgreSQL can use partial indexes.
const literal = (level: Visibility) => sql.raw(`'${level}'`)

/** Whether something with this level is visible to the viewer. Owners see everything of their own. */
export function levelAllows(level: SQLWrapper, viewer: Viewer, owner: SQLWrapper): SQL {
  const isOwner = sql`${owner} = ${viewer}::uuid`
  const isAllowedByLevel = visibilities.filter(isForOthers).map(visibility =>
    sql`${level} = ${literal(visibility)} and ${isInAudience[audiences[visibility]](viewer, owner)}`)
  return sql`(${sql.join([isOwner, ...isAllowedByLevel], sql` or `)})`
}

/** The condition names the levels that are included, so that unknown levels stay hidden. */
const hasLevelThat = (isIncluded: (level: Visibility) => boolean) => (level: SQLWrapper): SQL =>
  sql`${level} in (${sql.join(visibilities.filter(isIncluded).map(literal), sql`, `)})`

/** Whether everybody may see something with this level, including guests with a link. */
export const shownToEverybody = hasLevelThat(isForEverybody)
/** Whether the owner's friends may see something with this level. */
export const shownToFriends = hasLevelThat(isForFriends)
/** Whether anybody but the owner may see it. Otherwise it is also left out of public figures and shared pictures. */
export const shownToOthers = hasLevelThat(isForOthers)

/** Whether the viewer may see a book. For a query with `user_books`. */
export function seesBook(viewer: Viewer): SQL {
  return sql`(${levelAllows(userBooks.level, viewer, userBooks.userId)} and ${seesPerson(viewer, userBooks.userId)})`
}

export const stricterLevel = (a: SQLWrapper, b: SQLWrapper): SQL => sql`strictest(array[${a}, ${b}])`

/** Whether the viewer may see a review. Guests see none. Needs `reviews`, `user_books` and `reader_settings`. */
export function seesReview(viewer: Viewer): SQL {
  const reviewLevel = stricterLevel(reviews.visibility, readerSettings.reviewsVisibility)
  return sql`(${viewer}::uuid is not null and ${seesPerson(viewer, userBooks.userId)}
    and (user_books.user_id = ${viewer}::uuid or ${shownToOthers(userBooks.level)})
    and ${levelAllows(reviewLevel, viewer, userBooks.userId)})`
}

/**
 * Whether a review only has moods and the like from an import. Such a review never makes the rating private, since the
 * reader hasn't chosen who sees it.
 */
export const hasOnlyImportedMoods = sql`(reviews.imported and reviews.text = '')`

/**
 * The rating of a book, or null if the viewer may not see it. A private review also hides the rating. Without a review,
 * everybody who sees the book sees its rating. For a query with `user_books`.
 */
export function visibleRating(viewer: Viewer): SQL<number | null> {
  const reviewLevel = stricterLevel(reviews.visibility, readerSettings.reviewsVisibility)
  const hasPrivateReview = sql`exists (
    select from reviews join reader_settings on reader_settings.user_id = user_books.user_id
    where reviews.user_book_id = user_books.id and not ${hasOnlyImportedMoods} and not ${shownToOthers(reviewLevel)})`
  return sql`case when user_books.user_id = ${viewer}::uuid or not ${hasPrivateReview} then user_books.rating end`
}

/** Whether the viewer may see pages, hours, streak, badges and season tasks. Guests can't. Needs `reader_settings`. */
export function seesProgress(viewer: Viewer): SQL {
  return sql`(${viewer}::uuid is not null and ${seesPerson(viewer, readerSettings.userId)}
    and ${levelAllows(readerSettings.progressVisibility, viewer, readerSettings.userId)})`
}

const shelfLevelColumns = {
  read: readerSettings.readLevel,
  reading: readerSettings.readingLevel,
  tbr: readerSettings.tbrLevel,
  dnf: readerSettings.dnfLevel,
}

/** The effective level of a built-in shelf, for a query with `reader_settings`. */
function shelfLevel(tab: Tab): SQL {
  return sql`coalesce(${shelfLevelColumns[tab]}, reader_settings.shelves_visibility)`
}

/** Whether the viewer may see the number of books on a built-in shelf. For a query with `reader_settings`. */
export function seesShelf(viewer: Viewer, tab: Tab): SQL {
  return sql`(${levelAllows(shelfLevel(tab), viewer, readerSettings.userId)} and ${seesPerson(viewer, readerSettings.userId)})`
}

import { sql, type SQL, type SQLWrapper } from 'drizzle-orm'
import { visibilities, type Tab, type Visibility } from '@contract/keys'
import { audiences, isForEverybody, isForFriends, isForOthers, type Audience } from '@contract/visibility'
import { readerSettings, reviews, userBooks } from '../db/schema'
import type { Viewer } from '../records/bookRecords'

// Who may see what, as conditions for the `where` of any query. `viewer` is a reader's id, or null for a guest with a
// link. Levels of books stand in `user_books.level`, which the database keeps up to date.

/** Whether an account exists for the viewer: not while it waits for erasure, nor when one has blocked the other. */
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

// Levels stand in queries as they are, so that the database can tell which index has them.
const literal = (level: Visibility) => sql.raw(`'${level}'`)

/** Whether the owner's level lets the viewer see a thing. The owner sees everything of their own. */
export function levelAllows(level: SQLWrapper, viewer: Viewer, owner: SQLWrapper): SQL {
  const isOwner = sql`${owner} = ${viewer}::uuid`
  const isAllowedByLevel = visibilities.filter(isForOthers).map(visibility =>
    sql`${level} = ${literal(visibility)} and ${isInAudience[audiences[visibility]](viewer, owner)}`)
  return sql`(${sql.join([isOwner, ...isAllowedByLevel], sql` or `)})`
}

/** What is unknown is hidden, so levels are never told by what they aren't. */
const isAnyLevel = (isIncluded: (level: Visibility) => boolean) => (level: SQLWrapper): SQL =>
  sql`${level} in (${sql.join(visibilities.filter(isIncluded).map(literal), sql`, `)})`

/** What everybody sees, guests with a link among them. */
export const shownToEverybody = isAnyLevel(isForEverybody)
/** What friends see of a reader whom they know. */
export const shownToFriends = isAnyLevel(isForFriends)
/** What counts in figures for others, and may stand on pictures to share: all but what is for its owner alone. */
export const shownToOthers = isAnyLevel(isForOthers)

/** For a query with `user_books`. */
export function seesBook(viewer: Viewer): SQL {
  return sql`(${levelAllows(userBooks.level, viewer, userBooks.userId)} and ${seesPerson(viewer, userBooks.userId)})`
}

export const stricterLevel = (a: SQLWrapper, b: SQLWrapper): SQL => sql`strictest(array[${a}, ${b}])`

/** For a query with `reviews`, `user_books` and the `reader_settings` of its owner. A guest sees no review. */
export function seesReview(viewer: Viewer): SQL {
  const level = stricterLevel(reviews.visibility, readerSettings.reviewsVisibility)
  return sql`(${viewer}::uuid is not null and ${seesPerson(viewer, userBooks.userId)}
    and (user_books.user_id = ${viewer}::uuid or ${shownToOthers(userBooks.level)})
    and ${levelAllows(level, viewer, userBooks.userId)})`
}

/**
 * The stars of a book as far as the viewer sees them, for a query with `user_books`: whoever keeps a review to
 * themselves keeps its stars, too. Without a review they are seen by all who see the book.
 */
export function visibleRating(viewer: Viewer): SQL<number | null> {
  const level = stricterLevel(reviews.visibility, readerSettings.reviewsVisibility)
  return sql`case when user_books.user_id = ${viewer}::uuid or not exists (
    select from reviews join reader_settings on reader_settings.user_id = user_books.user_id
    where reviews.user_book_id = user_books.id and not ${shownToOthers(level)}
  ) then user_books.rating end`
}

/** Pages, hours, streak, badges, season tasks; no guest sees them. For a query with their owner's `reader_settings`. */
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

/** Whether the viewer may learn how many books stand on a built-in shelf, for a query with `reader_settings`. */
export function seesShelf(viewer: Viewer, tab: Tab): SQL {
  return sql`(${levelAllows(shelfLevel(tab), viewer, readerSettings.userId)} and ${seesPerson(viewer, readerSettings.userId)})`
}

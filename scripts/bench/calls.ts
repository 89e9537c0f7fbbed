/*
 * Builds the read requests of a benchmark for one reader, without sending them. The result maps a
 * route, such as `GET /library/:id`, to a path with real values filled in. Dates come from the
 * current day, and ids and names from a single query on the database, so the data must be there
 * before `benchmarkRequests` is called.
 */
import { sql } from 'drizzle-orm'
import { firstRow, type Db } from '../../server/db'
import { localToday } from '../demo/index'

/**
 * These paths have no parameters, so each one also serves as the name of its route.
 */
const fixedPaths = [
  '/me', '/me/security', '/me/sessions', '/me/notifications', '/me/privacy', '/me/warning-prefs', '/home/books',
  '/library', '/shelf/settings', '/shelves', '/privacy/shelves', '/share-link', '/share-link/preview', '/stats/all',
  '/stats/count', '/social/invitations/count', '/social/friends', '/me/blocks', '/me/export', '/imports',
]
/**
 * These need only a date: `/streak` gets the name `GET /streak` and the path
 * `/streak?today=2025-03-09`.
 */
const pathsWithToday = [
  '/streak', '/stamps/collection', '/challenges', '/challenges/season', '/achievements', '/social/overview',
  '/social/find', '/me/share',
]

/** Returns the paths of read requests. Most of their parameters refer to the reader's own records. */
export async function benchmarkRequests(db: Db, username: string): Promise<Record<string, string>> {
  // Read once, so that all paths agree on the day even if midnight passes during the query.
  const today = localToday()
  const [year, month] = [today.slice(0, 4), today.slice(0, 7)]
  // The property names used below must match the quoted aliases in the query. The type
  // `Record<string, string>` accepts any name, so a misspelt one would only show up as `undefined`
  // in a path.
  const parameters = await findRequestParameters(db, username)
  // Each key must be unique, or the later path would replace the earlier one. The second search
  // therefore has a suffix, although it uses the same route as the first.
  return {
    ...Object.fromEntries(fixedPaths.map(path => [`GET ${path}`, path])),
    ...Object.fromEntries(pathsWithToday.map(path => [`GET ${path}`, `${path}?today=${today}`])),
    'GET /home': `/home?date=${today}`,
    'GET /library/:id': `/library/${parameters.bookId}`,
    'GET /library/:id/review': `/library/${parameters.reviewedBookId}/review`,
    'GET /goals/plan': `/goals/plan?year=${year}&today=${today}`,
    'GET /shelf/books': '/shelf/books?tab=read',
    'GET /k/:token': `/k/${parameters.shareToken}`,
    'GET /public/k/:token': `/public/k/${parameters.shareToken}`,
    'GET /books/search': '/books/search?q=quiet%20harbour',
    'GET /books/search, mistyped': '/books/search?q=wuthering%20hieghts',
    'GET /books/:id': `/books/${parameters.workId}`,
    'GET /books/:id/covers': `/books/${parameters.workId}/covers`,
    'GET /authors/:id': `/authors/${parameters.authorId}`,
    'GET /stats/month': `/stats/month?month=${month}&today=${today}`,
    'GET /stats/year': `/stats/year?year=${year}&today=${today}`,
    'GET /stats/compare': `/stats/compare?a=year:${year}&b=friend:${parameters.friendName}&today=${today}`,
    'GET /stats/year-review': `/stats/year-review?year=${year}&today=${today}`,
    'GET /stamps': `/stamps?month=${month}&today=${today}`,
    'GET /stamps/:date': `/stamps/${today}`,
    'GET /top5/:year': `/top5/${year}`,
    'GET /recap': `/recap?date=${today}&from=${year}-01-01&today=${today}`,
    'GET /challenges/:id': `/challenges/${parameters.challengeId}?today=${today}`,
    'GET /social/people': '/social/people?q=reader',
    'GET /social/users/:username': `/social/users/${parameters.friendName}?today=${today}`,
    'GET /social/reads/:id': `/social/reads/${parameters.readId}?today=${today}`,
    'GET /social/reads/:id/messages': `/social/reads/${parameters.readId}/messages?topic=0`,
    'GET /social/together/:userId': `/social/together/${parameters.friendId}?year=${year}`,
    'GET /social/clubs/:id': `/social/clubs/${parameters.clubId}?today=${today}`,
    'GET /discover': '/discover?season=winter&lang=en',
    'GET /discover/bestsellers': '/discover/bestsellers?lang=en',
    'GET /discover/why/:workId': `/discover/why/${parameters.unreadWorkId}`,
  }
}

/** Finds an id for each kind of record that a path can name. */
async function findRequestParameters(db: Db, username: string): Promise<Record<string, string>> {
  // Each subquery must return at most one row, or PostgreSQL reports an error. Most use `limit 1`,
  // while the bingo challenge, buddy read, club and share link rely on the data having no more
  // than one per reader. The ordering keeps the choice the same between runs on the same data.
  // `status = 'reading' desc` prefers a book that is being read, as true sorts after false, and
  // ordering by `cover_id` prefers works that have one, as nulls come last. An unknown username
  // gives no row, hence the empty object.
  return await firstRow<Record<string, string>>(db, sql`
    select
      (select id from user_books where user_id = users.id order by status = 'reading' desc, id limit 1) as "bookId",
      (select work_id from user_books where user_id = users.id and status = 'read' order by id limit 1) as "workId",
      (select id from works where id not in (select work_id from user_books where user_id = users.id)
        order by cover_id, id limit 1) as "unreadWorkId",
      (select user_book_id from reviews join user_books on user_books.id = user_book_id where user_id = users.id
        order by user_book_id limit 1) as "reviewedBookId",
      (select author_id from work_authors order by author_id limit 1) as "authorId",
      (select id from challenges where user_id = users.id and kind = 'bingo') as "challengeId",
      (select friend_id from friendships where user_id = users.id order by friend_id limit 1) as "friendId",
      (select username from users friend join friendships on friend_id = friend.id where user_id = users.id
        order by friend.id limit 1) as "friendName",
      (select read_id from read_members join group_reads on group_reads.id = read_id
        where user_id = users.id and kind = 'buddy') as "readId",
      (select club_id from club_members where user_id = users.id) as "clubId",
      (select token from share_links where user_id = users.id) as "shareToken"
    from users where username = ${username}`) ?? {}
}

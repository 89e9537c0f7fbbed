import { sql } from 'drizzle-orm'
import { firstRow, type Db } from '../../server/db'
import { localToday } from '../demo/index'

/** Returns the paths of read requests. Most of their parameters refer to the reader's own records. */
export async function benchmarkRequests(db: Db, username: string): Promise<Record<string, string>> {
  const today = localToday()
  const [year, month] = [today.slice(0, 4), today.slice(0, 7)]
  const {
    bookId, workId, unreadWorkId, reviewedBookId, authorId, challengeId, friendId, friendName, readId, clubId,
    shareToken,
  } = await findRequestParameters(db, username)
  return {
    'GET /me': '/me',
    'GET /me/security': '/me/security',
    'GET /me/sessions': '/me/sessions',
    'GET /me/notifications': '/me/notifications',
    'GET /me/privacy': '/me/privacy',
    'GET /me/warning-prefs': '/me/warning-prefs',
    'GET /home': `/home?date=${today}`,
    'GET /home/books': '/home/books',
    'GET /library': '/library',
    'GET /library/:id': `/library/${bookId}`,
    'GET /library/:id/review': `/library/${reviewedBookId}/review`,
    'GET /goals/plan': `/goals/plan?year=${year}&today=${today}`,
    'GET /streak': `/streak?today=${today}`,
    'GET /shelf/settings': '/shelf/settings',
    'GET /shelf/books': '/shelf/books?tab=read',
    'GET /shelves': '/shelves',
    'GET /privacy/shelves': '/privacy/shelves',
    'GET /share-link': '/share-link',
    'GET /share-link/preview': '/share-link/preview',
    'GET /k/:token': `/k/${shareToken}`,
    'GET /public/k/:token': `/public/k/${shareToken}`,
    'GET /books/search': '/books/search?q=quiet%20harbour',
    'GET /books/search, mistyped': '/books/search?q=wuthering%20hieghts',
    'GET /books/:id': `/books/${workId}`,
    'GET /books/:id/covers': `/books/${workId}/covers`,
    'GET /authors/:id': `/authors/${authorId}`,
    'GET /stats/month': `/stats/month?month=${month}&today=${today}`,
    'GET /stats/year': `/stats/year?year=${year}&today=${today}`,
    'GET /stats/all': '/stats/all',
    'GET /stats/count': '/stats/count',
    'GET /stats/compare': `/stats/compare?a=year:${year}&b=friend:${friendName}&today=${today}`,
    'GET /stats/year-review': `/stats/year-review?year=${year}&today=${today}`,
    'GET /stamps': `/stamps?month=${month}&today=${today}`,
    'GET /stamps/collection': `/stamps/collection?today=${today}`,
    'GET /stamps/:date': `/stamps/${today}`,
    'GET /top5/:year': `/top5/${year}`,
    'GET /recap': `/recap?date=${today}&from=${year}-01-01&today=${today}`,
    'GET /challenges': `/challenges?today=${today}`,
    'GET /challenges/season': `/challenges/season?today=${today}`,
    'GET /challenges/:id': `/challenges/${challengeId}?today=${today}`,
    'GET /achievements': `/achievements?today=${today}`,
    'GET /social/overview': `/social/overview?today=${today}`,
    'GET /social/invitations/count': '/social/invitations/count',
    'GET /social/find': `/social/find?today=${today}`,
    'GET /social/people': '/social/people?q=reader',
    'GET /social/friends': '/social/friends',
    'GET /social/users/:username': `/social/users/${friendName}?today=${today}`,
    'GET /social/reads/:id': `/social/reads/${readId}?today=${today}`,
    'GET /social/reads/:id/messages': `/social/reads/${readId}/messages?topic=0`,
    'GET /social/together/:userId': `/social/together/${friendId}?year=${year}`,
    'GET /social/clubs/:id': `/social/clubs/${clubId}?today=${today}`,
    'GET /me/share': `/me/share?today=${today}`,
    'GET /me/blocks': '/me/blocks',
    'GET /discover': '/discover?season=winter&lang=en',
    'GET /discover/bestsellers': '/discover/bestsellers?lang=en',
    'GET /discover/why/:workId': `/discover/why/${unreadWorkId}`,
    'GET /me/export': '/me/export',
    'GET /imports': '/imports',
  }
}

/** Finds an id for each kind of record that a path can name. */
async function findRequestParameters(db: Db, username: string): Promise<Record<string, string>> {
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

import { sql, type SQL } from 'drizzle-orm'
import type { DiscoverMood, Genre, Locale, Mood, Season } from '@contract/keys'
import type { Id, Instant } from '@contract/records'
import type { FeedQuery } from '@contract/requests/discover'
import { firstRow, queryJsonList, sqlArray, type Db } from '../db'
import { readerCount } from '../records/bookRecords'
import { instant, jsonObject } from '../records/jsonObject'
import { shownToOthers } from '../visibility'
import { widelyReadTitles } from './curatedFacts'
import { recentFriendActivity, type Friends } from './friends'
import { moodTraits, seasonGenres, seasonKeywords, overlaps } from './moodsAndSeasons'
import type { ReaderProfile } from './readerProfile'
import type { Taste } from './taste'
import { loadTraits, type WorkTraits } from './traits'

/** A work of the pool, with what readers think of it. */
interface PoolWork {
  id: Id
  /** The average rating, and the number of ratings. */
  rating: number | null
  ratings: number
  readers: number
  /** Moods that readers named in reviews. Empty unless the request filters by mood. */
  moods: Mood[]
  /** The average rating by similar readers. Null if they don't like the work, or haven't rated it. */
  similarReaders: { rating: number, readers: number } | null
  /** When a friend last read, added or recommended the work. */
  friendActiveAt: Instant | null
}

/** A work that may become a tip. */
export interface Candidate extends PoolWork, WorkTraits {
  /** Whether the work has an edition in the reader's language. True if its languages are unknown. */
  hasEdition: boolean
  /** Whether it also has a title in the language or in English. True if the languages of its titles are unknown. */
  fitsLanguage: boolean
  hasOwnTitle: boolean
}

/** New readers have few books yet, and see popular works and works with covers first. */
interface PoolQuery extends FeedQuery, Pick<ReaderProfile, 'isNewReader' | 'similarReaderIds'> { friends: Friends }

/** How many works each source may add: enough to fill the longest list, with spares for those that filters remove. */
const limits = {
  perGenreCombination: 30, byGenre: 150, bySeasonGenre: 50, likedAuthors: 60, byAuthors: 200, likedTags: 30, byTags: 40,
  mostRead: 60, bySeason: 30, byMood: 120, byMoodTags: 120, byFriends: 100, bySimilarReaders: 40,
}
/** Limits how many works with the same genres are compared, since a large catalogue has too many. */
const maxExaminedPerCombination = 400

/**
 * Gathers the works that may become tips: by genre, liked authors and tags, season and mood, from friends and similar
 * readers, and popular works for a new reader. Works that the reader knows or has dismissed are left out. Each source
 * has a fixed order, so that a reload finds the same works.
 */
export async function gatherPool(db: Db, reader: Id, taste: Taste, query: PoolQuery): Promise<Candidate[]> {
  const poolWorks = await loadPoolWorks(db, reader, taste, query)
  const traits = await loadTraits(db, poolWorks.map(({ id }) => id))
  return poolWorks.flatMap(work => {
    const workTraits = traits.get(work.id)
    if (!workTraits) return []
    const isSuggestible = work.friendActiveAt || !workTraits.isBoxSetOrGuide
    return isSuggestible ? { ...workTraits, ...work, ...languageFit(query.lang, workTraits) } : []
  })
}

async function loadPoolWorks(db: Db, reader: Id, taste: Taste, query: PoolQuery): Promise<PoolWork[]> {
  const genreLists = await loadGenreLists(db, taste, query)
  const hasEdition = sql`(works.languages = '{}' or ${query.lang} = any(works.languages))`
  const byGenre = worksByGenre(Object.values(genreLists), query, hasEdition)
  const sources = poolSources(taste, query, genreLists.all, hasEdition)
  const poolWorks = await queryJsonList<PoolWork>(db, sql`
    with excluded as materialized (${knownOrDismissed(reader)}),
      liked_by_similar_readers as materialized (${likedBySimilarReaders(query.similarReaderIds)}),
      friend_activity as materialized (${friendActivity(reader, query.friends)}),
      by_genre_in_language as materialized (select distinct id from ${byGenre} by_genre_in_language),
      gathered as ((${sql.join(sources, sql`) union (`)}))
    select ${jsonObject<PoolWork>({
      id: sql`pool.id`,
      rating: sql`average.rating`,
      ratings: sql`average.ratings`,
      readers: readerCount(sql`pool.id`),
      moods: query.mood ? moodsFromReviews(sql`pool.id`) : sql`'{}'::text[]`,
      similarReaders: sql`case when liked_by_similar_readers.readers > 0 then
        json_build_object('rating', liked_by_similar_readers.rating, 'readers', liked_by_similar_readers.readers) end`,
      friendActiveAt: instant(sql`friend_activity.at`),
    })} as record
    from (select id from gathered except select work_id from excluded) pool
      cross join lateral (
        select avg(rating) as rating, count(*) as ratings from work_ratings where work_id = pool.id and counts
      ) average
      left join liked_by_similar_readers on liked_by_similar_readers.work_id = pool.id
      left join friend_activity on friend_activity.work_id = pool.id`)
  return poolWorks.parse()
}

const knownOrDismissed = (reader: Id) => sql`
  select work_id from user_books where user_id = ${reader}
  union select work_id from work_ratings where user_id = ${reader}
  union select work_id from dismissals where user_id = ${reader}`

const likedBySimilarReaders = (similarReaderIds: readonly Id[]) => sql`
  select work_id, round(avg(rating)::numeric, 1) as rating, count(*) as readers from work_ratings
  where counts and user_id = any(${sqlArray(similarReaderIds, 'uuid')})
  group by work_id having avg(rating) >= 4`

const friendActivity = (reader: Id, friends: Friends) => sql`
  select work_id, max(at) as at from ${recentFriendActivity(reader, friends)} activity
  where work_id not in (select work_id from excluded)
  group by work_id order by at desc, work_id limit ${limits.byFriends}`

/** Queries for the ids of works, which use the named subqueries of `loadPoolWorks`. */
function poolSources(taste: Taste, query: PoolQuery, allGenres: GenreList, hasEdition: SQL): SQL[] {
  const inAnyLanguageIfTooFew = sql`
    select id from ${worksByGenre([allGenres], query)} others
    where (select count(*) from by_genre_in_language) < ${limits.byGenre}`
  const bestLikedBySimilarReaders = sql`
    select work_id from liked_by_similar_readers
    order by readers > 1 desc, rating desc, readers desc, work_id limit ${limits.bySimilarReaders}`
  return [
    sql`select id from by_genre_in_language`,
    inAnyLanguageIfTooFew,
    ...likedSources(taste),
    ...query.isNewReader ? [mostRead, widelyRead] : [],
    ...seasonSources(query.season, taste, hasEdition),
    bestLikedBySimilarReaders,
    sql`select work_id from friend_activity`,
    ...query.mood ? moodSources(query.mood, hasEdition) : [],
  ]
}

function likedSources(taste: Taste): SQL[] {
  const likedAuthors = sqlArray(taste.authors.liked.slice(0, limits.likedAuthors), 'uuid')
  const likedTags = sqlArray(taste.tags.liked.slice(0, limits.likedTags), 'text')
  return [
    sql`select work_id from work_authors where author_id = any(${likedAuthors}) order by work_id limit ${limits.byAuthors}`,
    sql`select id from works where works.tags && ${likedTags} order by id limit ${limits.byTags}`,
  ]
}

function seasonSources(season: Season, { preferredGenres }: Taste, hasEdition: SQL): SQL[] {
  const keywords = seasonKeywords(season)
  const mentioningSeason = sql`
    select id from works where works.search_text ~ ${titleOrAuthorRegex(keywords.map(removeAccents))}
    order by id limit ${limits.bySeason}`
  const taggedWithSeason = sql`
    select id from works where works.tags && ${sqlArray(keywords, 'text')}
    order by genres && ${sqlArray(preferredGenres, 'text')} desc, ${hasEdition} desc, id limit ${limits.bySeason}`
  return [mentioningSeason, taggedWithSeason]
}

const mostRead = sql`
  select work_id from user_books
  where newest and ${shownToOthers(sql`level`)} and work_id not in (select work_id from excluded)
  group by work_id order by count(*) desc, work_id limit ${limits.mostRead}`
const widelyRead = sql`
  select id from works where title_key = any(array(
    select search_key(title) from unnest(${sqlArray(widelyReadTitles, 'text')}) as title))`

function moodSources(mood: DiscoverMood, hasEdition: SQL): SQL[] {
  const { moods, tags } = moodTraits[mood]
  const withMoodInReviews = sql`
    select work_id from reviews join user_books on user_books.id = user_book_id
    where moods && ${sqlArray(moods, 'text')} and ${shownToOthers(sql`level`)} order by work_id limit ${limits.byMood}`
  const taggedWithMood = sql`
    select id from works where works.tags && ${sqlArray(tags, 'text')}
    order by ${hasEdition} desc, cardinality(languages) desc, id limit ${limits.byMoodTags}`
  return [withMoodInReviews, taggedWithMood]
}

function languageFit(lang: Locale, { languages, titledIn }: WorkTraits) {
  const hasEdition = !languages.length || languages.includes(lang)
  const hasOwnTitle = titledIn.includes(lang)
  const isReadable = !titledIn.length || hasOwnTitle || titledIn.includes('en')
  return { hasEdition, fitsLanguage: hasEdition && isReadable, hasOwnTitle }
}

const moodsFromReviews = (workId: SQL) => sql`array(
  select distinct unnest(moods) from user_books join reviews on user_book_id = user_books.id
  where work_id = ${workId} and ${shownToOthers(sql`level`)} and ${shownToOthers(sql`visibility`)})`

/** Genre combinations, best liked first, and the maximum number of works to take from all of them together. */
interface GenreList { combinations: Genre[][], maxWorks: number }

function worksByGenre(lists: GenreList[], query: PoolQuery, condition = sql`true`): SQL {
  return sql`(
    select selected.id from json_array_elements(${JSON.stringify(lists)}::json) list cross join lateral (
      select works.id from json_array_elements(list -> 'combinations') with ordinality combination (genres, rank)
        cross join lateral (${worksOfCombination(sql`combination.genres`, query, condition)}) works
      order by rank limit (list ->> 'maxWorks')::int
    ) selected)`
}

/** Selects works with exactly these genres, the most translated first. New readers see works with covers first. */
function worksOfCombination(genres: SQL, { isNewReader }: PoolQuery, condition: SQL): SQL {
  const coversFirst = isNewReader ? sql`cover_file is null,` : sql``
  const examinedWorks = sql`
    select id, languages, cover_file from works
    where works.genres = array(select json_array_elements_text(${genres}))
      and ${condition} and id not in (select work_id from excluded)
    order by id limit ${maxExaminedPerCombination}`
  return sql`
    select id from (${examinedWorks}) examined
    order by ${coversFirst} cardinality(languages) desc, id limit ${limits.perGenreCombination}`
}

/** Loads the genre combinations in the catalogue: all, those similar to the reader's books, and those of the season. */
async function loadGenreLists(db: Db, taste: Taste, { mood, season }: PoolQuery) {
  const bestFirst = (await loadGenreCombinations(db))
    .filter(genres => !mood || overlaps(genres, moodTraits[mood].genres))
    .map(genres => ({ genres, score: taste.genreScore(genres) }))
    .sort((a, b) => b.score - a.score).map(({ genres }) => genres)
  const { preferredGenres } = taste
  const isPreferred = (genres: Genre[]) => !preferredGenres.length || overlaps(genres, preferredGenres)
  const similarToOwnBooks = bestFirst.filter(genres => taste.hasSimilar({ genres, authors: [] }))
  const fittingSeason = bestFirst.filter(genres => overlaps(genres, seasonGenres[season]) && isPreferred(genres))
  return {
    all: { combinations: bestFirst, maxWorks: limits.byGenre },
    similar: { combinations: similarToOwnBooks, maxWorks: limits.byGenre },
    season: { combinations: fittingSeason, maxWorks: limits.bySeasonGenre },
  }
}

async function loadGenreCombinations(db: Db): Promise<Genre[][]> {
  // The recursive query skips along the index from one combination to the next, instead of reading all works.
  const row = await firstRow<{ allCombinations: Genre[][] | null }>(db, sql`
    with recursive combinations as (
      (select genres from works order by genres limit 1)
      union all
      select (select works.genres from works where works.genres > combinations.genres order by works.genres limit 1)
      from combinations where combinations.genres is not null
    )
    select json_agg(genres) as "allCombinations" from combinations where genres is not null`)
  return row?.allCombinations ?? []
}

const removeAccents = (word: string) => word.normalize('NFD').replace(/\p{M}/gu, '')
/** Matches a whole word in a work's titles or authors, which follow the first `|` in its search text. */
const titleOrAuthorRegex = (words: readonly string[]) => `[|].*[^[:alpha:]](${words.join('|')})($|[^[:alpha:]])`

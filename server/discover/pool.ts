import { sql, type SQL } from 'drizzle-orm'
import type { DiscoverMood, Genre, Locale, Mood, Season } from '@contract/keys'
import type { Id, Instant } from '@contract/records'
import { seasonWords } from '../challenges/titles'
import { firstRow, jsonList, list, type Db } from '../db'
import { works } from '../db/schema'
import { readerCount } from '../records/books'
import { instant, record } from '../records/record'
import { isFriend, knows, seesBook } from '../visibility'
import { withAuthorIds, type StoredWork } from './known'
import { moodsOf, seasonGenres, share, type Taste, type Traits } from './taste'

/** A work that may become a tip. */
export interface Candidate extends Traits {
  id: Id
  average: number | null
  readers: number
  /** Published in the reader's language, as far as anybody knows. */
  fitsLanguage: boolean
  hasCover: boolean
  /** Moods that readers named; looked up only when a mood is asked for. */
  moods: Mood[]
  /** Whether title, subjects or description name the season. */
  namesSeason: boolean
  /** What readers alike give it. */
  alike: { rating: number, readers: number } | null
  /** When a friend last had to do with it. */
  friendAt: Instant | null
}

interface Wanted {
  lang: Locale
  mood?: DiscoverMood
  season: Season
  /** Sees works with covers first. */
  newReader: boolean
  readersAlike: readonly Id[]
}

/** As many as the longest list shows, and some for those that a filter takes away. */
const most = {
  bySet: 250, authors: 60, byAuthor: 300, wellRated: 100, wellRead: 50, bySeason: 50, byMood: 200, byFriends: 200,
  byAlike: 50,
}

/**
 * Gathers every work that can come out on top: the best sets of genres, liked authors, what others rate and read most,
 * what readers alike and friends have, what names the season. Own and dismissed works are left out.
 */
export async function gatherPool(db: Db, reader: Id, taste: Taste, wanted: Wanted): Promise<Candidate[]> {
  const { lang, mood, season } = wanted
  const names = seasonNames(season)
  const sets = await bestSets(db, taste, wanted)
  const fitsLanguage = sql`(${works.languages} = '{}' or ${lang} = any(${works.languages}))`
  const authors = taste.likedAuthors.slice(0, most.authors)
  const isAlike = sql`user_id = any(${list(wanted.readersAlike, 'uuid')})`
  const candidates = await jsonList<StoredWork<Candidate>>(db, sql`
    with excluded as materialized (
      select work_id from user_books where user_id = ${reader}
      union select work_id from dismissals where user_id = ${reader}
    ), rated as materialized (
      select work_id, avg(rating) as average, count(*) as readers,
        avg(rating) filter (where ${isAlike}) as by_alike, count(*) filter (where ${isAlike}) as alike
      from work_ratings where counts group by work_id
    ), friends as materialized (
      select work_id, max(at) as at from (
        select work_id, greatest(last_read_at, updated_at) as at from user_books
        where ${isFriend(reader, sql`user_id`)} and ${seesBook(reader)}
          and newest and (status in ('reading', 'read', 'tbr') or rating is not null)
        union all select work_id, created_at from recommendations
        where to_id = ${reader} and ${isFriend(reader, sql`from_id`)} and ${knows(reader, sql`from_id`)}
      ) theirs
      where work_id not in (select work_id from excluded)
      group by work_id order by at desc limit ${most.byFriends}
    ), fitting as materialized (
      ${ofSets(sets.best, wanted, fitsLanguage)} union ${ofSets(sets.alike, wanted, fitsLanguage)}
      union ${ofSets(sets.season, wanted, fitsLanguage)}
    ), gathered as (
      select id from fitting
      union (select id from ${ofSets(sets.best, wanted)} others where (select count(*) from fitting) < ${most.bySet})
      union (select work_id from work_authors where author_id = any(${list(authors, 'uuid')}) limit ${most.byAuthor})
      union (select work_id from rated order by average desc, readers desc limit ${most.wellRated})
      union (select work_id from user_books group by work_id order by count(*) desc, work_id limit ${most.wellRead})
      union (select id from works where ${works.searchText} ~ ${asWords(names.map(withoutAccents))} limit ${most.bySeason})
      union (select id from works where ${works.tags} && ${list(names, 'text')} limit ${most.bySeason})
      union (select work_id from rated where alike >= 2 order by by_alike desc limit ${most.byAlike})
      union (select work_id from friends)
      ${mood ? sql`union (
        select work_id from reviews join user_books on user_books.id = user_book_id
        where moods && ${list(moodsOf[mood].moods, 'text')} and level <> 'private' limit ${most.byMood})` : sql``}
    )
    select ${record<StoredWork<Candidate>>({
      id: works.id,
      genres: works.genres,
      authors: works.authorRefs,
      average: sql`round(rated.average::numeric, 1)`,
      readers: readerCount(works.id),
      fitsLanguage,
      hasCover: sql`${works.coverFile} is not null`,
      moods: mood ? namedMoods : sql`'{}'::text[]`,
      namesSeason: sql`concat_ws(' ', ${works.title}, array_to_string(${works.tags}, ' '), ${works.description})
        ~* ${asWords(names)}`,
      alike: sql`case when rated.alike > 0 then
        json_build_object('rating', round(by_alike::numeric, 1), 'readers', rated.alike) end`,
      friendAt: instant(sql`friends.at`),
    })} as record
    from (select id from gathered except select work_id from excluded) gathered join works on ${works.id} = gathered.id
      left join rated on rated.work_id = ${works.id}
      left join friends on friends.work_id = ${works.id}`)
  return candidates.parse().map(withAuthorIds)
}

const namedMoods = sql`array(
  select distinct unnest(moods) from user_books join reviews on user_book_id = user_books.id
  where work_id = ${works.id} and level <> 'private' and visibility <> 'private')`

interface ScoredSet {
  genres: Genre[]
  score: number
}

/** Works of some sets of genres, in the order of the sets, as many as one list can need; equal sets share the room. */
function ofSets(sets: ScoredSet[], { newReader }: Wanted, condition = sql`true`): SQL {
  const equal = sets.filter(({ score }) => score === sets[0]?.score).length
  return sql`(
    select found.id from json_array_elements(${JSON.stringify(sets.map(({ genres }) => genres))}::json) genres
    cross join lateral (
      select id from works
      where ${works.genres} = array(select json_array_elements_text(genres.value))
        and ${condition} and id not in (select work_id from excluded)
      order by ${newReader ? sql`cover_file is null, id` : sql`id`} limit ${Math.ceil(most.bySet / Math.max(1, equal))}
    ) found
    limit ${most.bySet})`
}

/** The sets of genres that occur, best liked first: all of them, those like an own work, and those of the season. */
async function bestSets(db: Db, taste: Taste, { mood, season }: Wanted) {
  // Jumps from one set to the next along the index.
  const stored = await firstRow<{ sets: Genre[][] | null }>(db, sql`
    with recursive sets as (
      (select genres from works order by genres limit 1)
      union all
      select (select works.genres from works where works.genres > sets.genres order by works.genres limit 1)
      from sets where sets.genres is not null
    )
    select json_agg(genres) as sets from sets where genres is not null`)
  const best: ScoredSet[] = (stored?.sets ?? [])
    .filter(genres => !mood || share(genres, moodsOf[mood].genres))
    .map(genres => ({ genres, score: taste.genreScore(genres) }))
    .sort((a, b) => b.score - a.score)
  return {
    best,
    alike: best.filter(({ genres }) => taste.resembling({ genres, authors: [] })),
    season: best.filter(({ genres }) => share(genres, seasonGenres[season])
      && (!taste.favourites.length || share(genres, taste.favourites))),
  }
}

/** Words that mostly mean something else: "fall in love", "a été publié", "una lente". */
const ambiguous = ['fall', 'été', 'lente', 'lato']

const seasonNames = (season: Season) => seasonWords[season].filter(word => !ambiguous.includes(word))
const withoutAccents = (word: string) => word.normalize('NFD').replace(/\p{M}/gu, '')
const asWords = (words: readonly string[]) => `(^|[^[:alpha:]])(${words.join('|')})($|[^[:alpha:]])`

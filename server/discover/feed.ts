import { sql } from 'drizzle-orm'
import type { Genre, Season } from '@contract/keys'
import type { Book, DiscoverPage, DiscoverTip, FriendEntry, Id, Reason } from '@contract/records'
import type { FeedQuery } from '@contract/requests/discover'
import { firstRow, jsonList, list, type Db } from '../db'
import { works } from '../db/schema'
import { found } from '../http/errors'
import { bookRecord, seenBy } from '../records/books'
import { isFriend, knows } from '../visibility'
import { bestsellerLists } from './bestsellers'
import { friendEntries } from './friendEntries'
import { alikeReaders, tasteOf } from './known'
import { gatherPool, type Candidate } from './pool'
import { fitsMood, seasonGenres, share, type Taste } from './taste'

const length = { forYou: 10, anAuthor: 2, fromShelf: 200, similar: 10, season: 12, rate: 10 }
/** Fewer books read or rated make a new reader, fewer readers alike no block of their own. */
const [firstBooks, fewestAlike] = [5, 3]

export async function discover(db: Db, reader: Id, query: FeedQuery): Promise<DiscoverPage> {
  const taste = await tasteOf(db, reader)
  const newReader = taste.works.filter(({ status, rating }) => status === 'read' || rating !== null).length < firstBooks
  const readers = await alikeReaders(db, reader)
  const pool = await gatherPool(db, reader, taste, { ...query, newReader, readersAlike: readers })

  const known = new Set(taste.works.map(({ id }) => id))
  const scores = new Map(pool.map(work => [work.id, taste.score(work, work.average)]))
  const score = (work: Candidate) => scores.get(work.id) ?? 0
  const ranked = pool
    .filter(work => !query.mood || fitsMood(query.mood, work.moods, work.genres))
    .sort(by(fitsLanguage, work => newReader ? Number(work.hasCover) : 0, score, work => work.readers))

  const lists = {
    forYou: fewAnAuthor(ranked).slice(0, length.forYou),
    fromShelf: ranked.filter(taste.resembling).slice(0, length.fromShelf),
    friends: ranked.filter(work => work.friendAt)
      .sort(by(fitsLanguage, work => Date.parse(work.friendAt ?? ''))),
    similar: ranked.filter(({ alike }) => alike && alike.readers >= 2 && alike.rating >= 4)
      .sort(by(fitsLanguage, work => work.alike?.rating ?? 0, work => work.alike?.readers ?? 0))
      .slice(0, length.similar),
    season: seasonTips(ranked, query.season, taste.favourites).slice(0, length.season),
    rate: pool.filter(work => !known.has(work.id))
      .sort(by(fitsLanguage, work => work.readers, work => Number(work.hasCover)))
      .slice(0, length.rate),
  }
  const shown = [...new Set(Object.values(lists).flat().map(work => work.id))]
  const books = await booksById(db, reader, shown)
  const entries = await friendEntries(db, reader, shown)
  const tips = (candidates: Candidate[], reasonOf: (work: Candidate) => Reason | null) =>
    candidates.flatMap(work => asTip(books.get(work.id), reasonOf(work), entries.get(work.id)))

  return {
    ...await readerCounts(db, reader),
    forYou: tips(lists.forYou, work => reason(work, taste, query.season)),
    fromShelf: tips(lists.fromShelf, work => likeOwn(work, taste)),
    friends: tips(lists.friends, work => reason(work, taste, query.season)),
    similar: readers.length >= fewestAlike ? { readers: readers.length, tips: tips(lists.similar, byAlike) } : null,
    season: { tips: tips(lists.season, () => ({ kind: 'season' })) },
    bestsellers: await bestsellerLists(db, reader, query.lang, taste.shelfGenres),
    rate: lists.rate.flatMap(work => books.get(work.id) ?? []),
    newReader,
    genres: [...taste.favourites],
  }
}

const fitsLanguage = (work: Candidate) => Number(work.fitsLanguage)

/** Highest first; the first figure that differs decides, and at last the id. */
function by(...figures: ((work: Candidate) => number)[]) {
  return (a: Candidate, b: Candidate) => {
    for (const figure of figures) if (figure(a) !== figure(b)) return figure(b) - figure(a)
    return a.id < b.id ? -1 : 1
  }
}

function fewAnAuthor(works: readonly Candidate[]): Candidate[] {
  const counts = new Map<Id, number>()
  return works.filter(({ authors }) => {
    if (authors.some(author => (counts.get(author) ?? 0) >= length.anAuthor)) return false
    for (const author of authors) counts.set(author, (counts.get(author) ?? 0) + 1)
    return true
  })
}

/** What names the season, then its genres; within the favourite genres when there are any. */
function seasonTips(ranked: readonly Candidate[], season: Season, favourites: readonly Genre[]): Candidate[] {
  const fitting = ranked.filter(({ genres }) => !favourites.length || share(genres, favourites))
  const named = fitting.filter(work => work.namesSeason)
  return [...named, ...fitting.filter(work => !work.namesSeason && share(work.genres, seasonGenres[season]))]
}

/** Why a work is suggested: the first that is true. */
function reason(work: Candidate, taste: Taste, season: Season): Reason | null {
  const liked = work.genres.filter(genre => taste.favourites.includes(genre))
  return likeOwn(work, taste) ?? byAlike(work)
    ?? (liked.length ? { kind: 'genre', genres: liked } : null)
    ?? (work.namesSeason || share(work.genres, seasonGenres[season]) ? { kind: 'season' } : null)
}

function likeOwn(work: Candidate, taste: Taste): Reason | null {
  const [read, piled] = [taste.likeRead(work), taste.likePile(work)]
  if (read) return { kind: 'because_read', work: { title: read.title } }
  return piled && { kind: 'like_tbr', work: { title: piled.title } }
}

const byAlike = ({ alike }: Candidate): Reason | null => alike && { kind: 'readers_like_you', rating: alike.rating }

const asTip = (book: Book | undefined, reason: Reason | null, friends: FriendEntry[] = []): DiscoverTip[] =>
  book ? [{ book, reason, friends }] : []

async function booksById(db: Db, reader: Id, ids: readonly Id[]): Promise<Map<Id, Book>> {
  const books = await jsonList<Book>(db, sql`
    select ${bookRecord} as record from works ${seenBy(reader)} where ${works.id} = any(${list(ids, 'uuid')})`)
  return new Map(books.parse().map(book => [book.id, book]))
}

type Counts = Pick<DiscoverPage, 'hasFriends' | 'tbrCount'>

async function readerCounts(db: Db, reader: Id): Promise<Counts> {
  return found(await firstRow<Counts>(db, sql`select
    exists (select from users where ${isFriend(reader, sql`users.id`)} and ${knows(reader, sql`users.id`)}) as "hasFriends",
    (select count(*)::int from user_books where user_id = ${reader} and status = 'tbr') as "tbrCount"`))
}

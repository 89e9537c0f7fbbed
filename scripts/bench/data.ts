/*
 * Fills a new database with made-up works, readers, books, reviews, sessions and stamps for the
 * benchmark. The steps here create their rows inside PostgreSQL with `insert ... select`, so the
 * rows needn't be sent from this process. The order of the steps matters: books need works and
 * readers, sessions need books, and stamps are derived from sessions. Most values come from row
 * numbers and hashes instead of random numbers, which keeps their spread much the same each time.
 */
import { sql } from 'drizzle-orm'
import type { Db } from '../../server/db'
import { createDatabase } from '../demo/database'
import { addFriends, addGoalsAndShelves, addSharedReads } from './society'

/**
 * `works` is the total, including works that are already in the database. `books` and `sessions`
 * apply to the heaviest reader, while the others have 400 sessions each.
 */
export const size = { works: 100_000, readers: 200, books: 5000, sessions: 10_000 }

/** Eight years, over which books and sessions are spread. */
const historyDays = sql.raw('2900')

/** This reader has 5,000 books, and the others have 100 each. */
export const heaviestReader = 'reader1'
export const typicalReader = 'reader2'

/** Creates a database with many readers in an empty folder. */
export async function createBenchmarkData(folder: string) {
  const steps = [addWorks, addReaders, addLibraries, addSessions, addFriends, addGoalsAndShelves, addSharedReads]
  // Each step has its own transaction. `addWorks` depends on this, since its temporary table is
  // dropped at the commit. If a step fails, its rows are rolled back and the later steps don't
  // run.
  await createDatabase(folder, async db => { for (const addData of steps) await db.transaction(addData) })
}

/**
 * The benchmark searches for `quiet harbour`, the first word of this list and of the next, so both
 * words should stay.
 */
const adjectives = 'quiet last golden broken silent crooked hidden burning distant hollow gentle wild forgotten narrow paper crimson restless bitter frozen borrowed'.split(' ')
const nouns = 'harbour garden winter clockmaker river sister lantern orchard cathedral stranger violin island letter fox kitchen mountain daughter library train shadow'.split(' ')
const places = ['Lisbon', 'Kraków', 'Bruges', 'the North', 'Avignon', 'the Moor', 'Salamanca', 'Trieste', 'the Valley', 'Utrecht', 'Porto',
  'Lübeck', 'the Coast', 'Toledo', 'Gdańsk', 'the Marshes', 'Lyon', 'Weimar', 'the Islands', 'Évora']

/** SQL for the word at an index. After the last word, it starts again with the first one. */
const wordAt = (words: string[], index: string) =>
  sql`(${sql.param(words)}::text[])[1 + ${sql.raw(index)} % ${sql.raw(String(words.length))}]`

/** Adds works whose titles share words with hundreds of others, as real titles do. */
async function addWorks(tx: Db) {
  // 20 adjectives and 20 nouns make 400 pairs, and with 20 places there are 8,000 titles before
  // they repeat.
  const pairCount = adjectives.length * nouns.length
  const titleCount = pairCount * places.length
  // Dividing by the size of the earlier lists makes the words turn at different speeds, like the
  // digits of a number. Number 421 has index 1 in all three lists and gives `The Last Garden of
  // Kraków`. Number 8421 gives the same words, and `, Part 1` keeps the title unique. The table
  // keeps the generated ids, so that the statements below can link works to authors.
  await tx.execute(sql`
    create temp table new_works on commit drop as
    select gen_random_uuid() as id, abs(hashint4(number)) as hash,
      'The ' || initcap(${wordAt(adjectives, 'number')}) || ' ' || initcap(${wordAt(nouns, `number / ${adjectives.length}`)})
        || ' of ' || ${wordAt(places, `number / ${pairCount}`)}
        || case when number >= ${titleCount} then ', Part ' || number / ${titleCount} else '' end as title,
      initcap(${wordAt(nouns, 'number / 7 % 997')}) || ' ' || initcap(${wordAt(adjectives, 'number / 3 % 991')}) || 'son '
        || chr(65 + number / 17 % 26) || '.' as author
    from generate_series(1, ${size.works} - (select count(*)::int from works)) as number`)
  // The remainders keep the values in range: years from 1850 to 2024, and 90 to 789 pages. The
  // array indexes add 1, since PostgreSQL's arrays begin at 1.
  await tx.execute(sql`
    insert into works (id, title, first_published, pages, genres, tags, languages, created_at)
    select id, title, 1850 + hash % 175, 90 + hash % 700,
      (array['{romance}', '{fantasy}', '{crime,literary}', '{thriller}', '{historical,literary}', '{scifi}', '{nonfiction}',
        '{classics,literary}', '{feelgood}'])[1 + hash % 9]::text[],
      '{sea,family}', (array['{en}', '{en,nl,de}', '{fr,en}', '{pl}', '{es,pt}'])[1 + hash % 5]::text[], now()
    from new_works`)
  // Author names repeat, so `distinct on` keeps one per search key, and `on conflict` skips
  // authors who already exist. The next statement joins on the key and so finds both new and
  // existing authors.
  await tx.execute(sql`
    insert into authors (name, key) select distinct on (search_key(author)) author, search_key(author) from new_works
    on conflict (key) do nothing`)
  await tx.execute(sql`
    insert into work_authors (work_id, author_id, place)
    select new_works.id, authors.id, 0 from new_works join authors on key = search_key(author)`)
}

async function addReaders(tx: Db) {
  // The numbering starts at 1, so that `reader1` and `reader2`, which the benchmark uses, exist.
  await tx.execute(sql`
    insert into users (email, username, display_name, password_hash, created_at, email_changed_at, password_changed_at)
    select 'reader' || number || '@example.org', 'reader' || number, 'Reader ' || number, '', now() - interval '8 years',
      now(), now()
    from generate_series(1, ${size.readers}) as number`)
  await tx.execute(sql`
    insert into reader_settings (user_id, shelves_visibility, progress_visibility, favourite_genres)
    select id, 'everyone', 'everyone', '{crime,fantasy}' from users`)
  // The date lies long before the oldest session, so no reading day in this data precedes the
  // rule.
  await tx.execute(sql`
    insert into day_rules (user_id, day, threshold, daily_goal_minutes, freezes)
    select id, '0001-01-01', 'min10', 20, true from users`)
}

/** Adds books to the shelves: well-known works to many, and others to a few. */
async function addLibraries(tx: Db) {
  // Picks about 111 of 100,000 works for each reader, enough for the 100 that an ordinary reader
  // gets. The hash includes the username, so readers get different works.
  const isOneOf900 = sql`abs(hashtext(username || title)) % 900 = 0`
  // One hash per reader and work decides everything about a book. For 3042, the last day is 3042 %
  // 2900 = 142 days ago, and the percentile 42 means `read`. The book was then added 30 days and
  // started 12 days before its last day. Ratings run from 1 to 5, and dividing by 2.0 keeps the
  // halves that integer division would drop.
  await tx.execute(sql`
    with chosen_works as (
      select users.id as user_id, work.id as work_id, coalesce(pages, 200) as pages, hash
      from users cross join lateral (
        select works.id, pages, abs(hashtext(username || title)) as hash from works
        where username = ${heaviestReader} or cover_id is not null or ${isOneOf900}
        order by hashtext(username || title) limit case username when ${heaviestReader} then ${size.books} else 100 end
      ) work
    ), dated_works as (
      select *, current_date - hash % ${historyDays} as last_day, hash % 100 as percentile from chosen_works
    ), books as (
      select *, last_day - 30 as added_on, last_day - 12 as started_on,
        case when percentile < 65 then 'read' when percentile < 95 then 'tbr' when percentile < 97 then 'reading'
          else 'dnf' end as status
      from dated_works
    )
    insert into user_books (user_id, work_id, status, format, page_count, progress_page, percent, rating, started_on,
      finished_on, added_on, tbr_on, last_read_at, created_at, updated_at)
    select user_id, work_id, status, (array['paper', 'ebook', 'audio'])[1 + hash % 3], pages,
      case status when 'read' then pages when 'tbr' then 0 else pages / 2 end,
      case status when 'read' then 100 when 'tbr' then 0 else 50 end,
      case when status = 'read' then (2 + hash % 9) / 2.0 end,
      case when status <> 'tbr' then started_on end, case when status = 'read' then last_day end, added_on,
      case when hash % 2 = 0 then added_on end, last_day + time '20:00', added_on + time '12:00', last_day + time '20:00'
    from books`)
  // About one in five read books gets a review, so a reader with 65 read books has around 13. The
  // benchmark needs at least one for its review request.
  await tx.execute(sql`
    insert into reviews (user_book_id, text, spoiler, moods, pace, visibility, created_at, updated_at)
    select id, 'Better than the last one, and the end surprised me.', false, '{hopeful,tense}', 'medium', 'everyone',
      updated_at, updated_at
    from user_books where status = 'read' and abs(hashtext(id::text)) % 5 = 0`)
}

/** Spreads the sessions of each reader over eight years. Every ninth one is added by hand, and the others are timed. */
async function addSessions(tx: Db) {
  // Sessions count back from today and take turns through the reader's books, except those still
  // to be read. With 400 sessions, number 100 falls 100 * 2900 / 400 = 725 days ago. Multiplying
  // first matters, because 2900 / 10,000 would be 0 in integer division. Numbers 0, 9, 18 and so
  // on aren't timed and have no hour. A session lasts 900 to 3,299 seconds and covers 10 to 39
  // pages.
  await tx.execute(sql`
    with readers as (
      select user_id, array_agg(user_books.id) as book_ids,
        case username when ${heaviestReader} then ${size.sessions} else 400 end as session_count
      from user_books join users on users.id = user_id where status <> 'tbr' group by user_id, username
    ), new_sessions as (
      select user_id, book_ids[1 + number % array_length(book_ids, 1)] as book_id, number % 9 > 0 as timed,
        current_date - number * ${historyDays} / session_count as day, abs(hashint4(number)) as hash
      from readers cross join lateral generate_series(0, session_count - 1) as number
    )
    insert into reading_log
      (user_id, user_book_id, timed, day, seconds, at, hour, start_page, saved_page, placed_at, created_at)
    select user_id, book_id, timed, day, 900 + hash % 2400, day + time '20:00', case when timed then 20 end,
      hash % 200, hash % 200 + 10 + hash % 30, day + time '21:00', day + time '21:00'
    from new_sessions`)
  // Runs after the sessions are inserted, since it reads them. The heaviest reader has several
  // sessions on most days, and `distinct` leaves one stamp for each day.
  await tx.execute(sql`
    insert into stamps (user_id, day, earned_at) select distinct user_id, day, day + time '21:00' from reading_log`)
}

/*
 * Fills a database with made-up social data, using SQL that derives the rows from the users, books
 * and works already there, so those must be inserted first. Temporary tables that are dropped on
 * commit carry the groupings from one statement to the next, so the functions that create them
 * must run inside a transaction.
 */
import { sql } from 'drizzle-orm'
import type { Db } from '../../server/db'

/** Gives each reader thirty friends, and recommendations from some of them. */
export async function addFriends(tx: Db) {
  // Seats count from 0, and sorting by length first puts a name ending in 2 before one ending in
  // 10. The distance also counts around the end of the circle: of 100 seats, 0 and 95 are min(95,
  // 5) = 5 apart and become friends. Each pair is stored in both directions.
  await tx.execute(sql`
    create temp table circle on commit drop as
    select id, row_number() over (order by length(username), username) - 1 as seat, count(*) over () as seats from users`)
  // In this circle, friends sit at most fifteen seats apart, to the left or right.
  await tx.execute(sql`
    with pairs as (
      select reader.id as reader_id, friend.id as friend_id, abs(friend.seat - reader.seat) as distance, reader.seats
      from circle reader join circle friend on reader.id <> friend.id
    )
    insert into friendships (user_id, friend_id, since)
    select reader_id, friend_id, now() from pairs where least(distance, seats - distance) <= 15`)
  // The hash picks about a quarter of the friendships, and the same ones again for the same ids.
  // The friend is the sender, and recommends the first of their own books.
  await tx.execute(sql`
    insert into recommendations (from_id, to_id, work_id, message, suggest_buddy, created_at)
    select friend_id, user_id, (select work_id from user_books where user_books.user_id = friend_id order by id limit 1),
      'You would like this one.', false, now()
    from friendships where abs(hashtext(user_id::text || friend_id::text)) % 4 = 0`)
}

export async function addGoalsAndShelves(tx: Db) {
  await tx.execute(sql`
    insert into year_goals (user_id, year, books_per_year)
    select id, extract(year from current_date)::int - years_ago, 20
    from users cross join generate_series(0, 3) as years_ago`)
  // A `case` without `else` gives null, so only bingo gets a template.
  await tx.execute(sql`
    insert into challenges (user_id, year, kind, template, created_at)
    select id, extract(year from current_date)::int, kind, case kind when 'bingo' then 'classic' end, now()
    from users cross join unnest(array['count', 'abc', 'color', 'genre', 'bingo']) as kind`)
  await tx.execute(sql`
    insert into custom_shelves (user_id, name, created_at)
    select id, name, now() from users cross join unnest(array['Favourites', 'Lent out']) as name`)
  // Needs the shelves inserted above. Both shelves of a reader get the same books, the first 40 at
  // most, with places from 1.
  await tx.execute(sql`
    insert into shelf_books (shelf_id, user_book_id, place)
    select custom_shelves.id, book.id, book.place from custom_shelves cross join lateral (
      select id, row_number() over (order by id) as place from user_books
      where user_books.user_id = custom_shelves.user_id order by id limit 40) book`)
  await tx.execute(sql`insert into share_links (user_id, token, created_at) select id, md5(username), now() from users`)
}

/** Adds a buddy read for every two readers and a club for every ten, with messages. */
export async function addSharedReads(tx: Db) {
  // Integer division forms the groups: reader 13 is in pair 13 / 2 = 6 with reader 12, and in club
  // 13 / 10 = 1 with readers 10 to 19. The last group can be smaller. Ids are created here, so
  // that the inserts below agree on them.
  await tx.execute(sql`
    create temp table new_reads on commit drop as
    with readers as (
      select id, row_number() over (order by length(username), username) - 1 as reader_index from users
    ), reading_groups as (
      select kind, array_agg(id order by reader_index) as members, min(reader_index) as first_index
      from readers cross join (values ('buddy', 2), ('club', 10)) as kinds (kind, size)
      group by kind, reader_index / size
    )
    select gen_random_uuid() as id, kind, members, case kind when 'club' then gen_random_uuid() end as club_id,
      (select id from works order by id offset first_index limit 1) as work_id
    from reading_groups`)
  await tx.execute(sql`
    insert into clubs (id, name, visibility, created_at)
    select club_id, 'A club for slow readers', 'public', now() from new_reads where kind = 'club'`)
  // Positions start at 1, so the first reader of each club becomes its owner.
  await tx.execute(sql`
    insert into club_members (club_id, user_id, status, role, invited_at, joined_at)
    select club_id, member, 'joined', case position when 1 then 'owner' else 'member' end, now(), now()
    from new_reads cross join unnest(members) with ordinality as people (member, position) where kind = 'club'`)
  await tx.execute(sql`
    insert into group_reads (id, kind, club_id, work_id, chapter_count, chapters_per_week, pace_enabled, lock_chapters,
      starts_on, created_at)
    select id, kind, club_id, work_id, 30, 6, true, false, current_date - 10, now() from new_reads`)
  await tx.execute(sql`
    insert into read_members (read_id, user_id, status, role, invited_at, joined_at)
    select id, member, 'joined', 'member', now(), now() from new_reads cross join unnest(members) as member`)
  // Authors take turns, starting with the second member, since arrays count from 1. Each read gets
  // 50 messages in each of the topics 0 to 3.
  await tx.execute(sql`
    insert into messages (read_id, topic, author_id, body, created_at)
    select id, number % 4, members[1 + number % array_length(members, 1)], 'I did not see that coming at all.', now()
    from new_reads cross join generate_series(1, 200) as number`)
}

import { sql } from 'drizzle-orm'
import { addDays } from '@contract/days'
import type { Day } from '@contract/records'
import { awardBadges } from '../../server/badges/award'
import { addWorks } from '../../server/books/works'
import { setClock } from '../../server/clock'
import { firstRow, type Db } from '../../server/db'
import { noonOf } from './library'

const books = 5000

/** Old magazines, whose numbered issues fill the collector's bookcase. */
const magazines = [
  { title: 'The Strand Magazine', since: 1891, aYear: 12, issues: 480, pages: 120 },
  { title: 'Household Words', since: 1850, aYear: 52, issues: 479, pages: 24 },
  { title: 'The Gentleman’s Magazine', since: 1731, aYear: 12, issues: 276, pages: 56 },
  { title: 'Blackwood’s Magazine', since: 1817, aYear: 12, issues: 209, pages: 120 },
]

// Without a genre and author, they are never recommended.
const issues = magazines.flatMap(({ title, since, aYear, issues, pages }) =>
  Array.from({ length: issues }, (_, index) => ({
    title: `${title}, no. ${index + 1}`, authors: [], firstPublished: since + Math.floor(index / aYear), pages,
    languages: ['en'],
  })))

/** Fills a reader's library up to 5,000 books, as if they had been imported last week. */
export async function addCollection(tx: Db, userId: string, today: Day) {
  const { works = 0, own = 0 } = await firstRow<{ works: number, own: number }>(tx, sql`select
    (select count(*)::int from works) as works,
    (select count(*)::int from user_books where user_id = ${userId} and reread_index = 0) as own`) ?? {}
  await addWorks(tx, issues.slice(0, Math.max(0, books - works)))

  const importedOn = addDays(today, -6)
  setClock(noonOf(importedOn))
  await tx.execute(sql`
    insert into user_books (user_id, work_id, status, format, page_count, progress_page, percent, rating, finished_on,
      added_on, tbr_on, imported, created_at, updated_at)
    select ${userId}, id, status, 'paper', pages, case status when 'read' then pages else 0 end,
      case status when 'read' then 100 else 0 end,
      case when status = 'read' and chance % 4 = 0 then 3 + chance % 5 / 2.0 end,
      case when status = 'read' and chance % 5 > 0 then added_on end,
      added_on, case status when 'tbr' then added_on end, true, added_on + time '12:00', ${noonOf(importedOn).toISOString()}
    from (
      select id, coalesce(pages, 200) as pages, chance,
        case when chance % 100 < 62 then 'read' when chance % 100 < 98 then 'tbr' else 'dnf' end as status,
        ${importedOn}::date - chance % 14600 as added_on
      from works cross join lateral (select abs(hashtext(title)) as chance) thrown
      where id not in (select work_id from user_books where user_id = ${userId})
      order by chance limit ${books - own}
    ) collected`)
  await awardBadges(tx, userId, { today: importedOn, fromImport: true })
  setClock(null)
}

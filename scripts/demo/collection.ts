/*
 * Tops up one reader's library to 5,000 books, with rows that are computed in SQL. If the
 * catalogue has fewer than 5,000 works, magazine issues are added first, because each new book
 * needs a work that the reader doesn't have yet. The clock stays on the import day while the books
 * are inserted and the badges awarded, and is cleared at the end.
 */
import { sql } from 'drizzle-orm'
import { addDays } from '@contract/days'
import type { Day } from '@contract/records'
import { awardBadges } from '../../server/badges/award'
import { findOrAddWorks } from '../../server/books/works'
import { setClock } from '../../server/clock'
import { firstRow, type Db } from '../../server/db'
import { works } from '../../server/db/schema'
import { noonOf } from './library'

const collectionSize = 5000
/** The collector has bought books for forty years. */
const collectingDays = 14_600

/** Old magazines, whose numbered issues fill the collector's bookcase. */
const magazines = [
  { title: 'The Strand Magazine', firstYear: 1891, issuesPerYear: 12, issues: 480, pages: 120 },
  { title: 'Household Words', firstYear: 1850, issuesPerYear: 52, issues: 479, pages: 24 },
  { title: 'The Gentleman’s Magazine', firstYear: 1731, issuesPerYear: 12, issues: 276, pages: 56 },
  { title: 'Blackwood’s Magazine', firstYear: 1817, issuesPerYear: 12, issues: 209, pages: 120 },
]

/** Works without a genre and author, so that they are never recommended. */
const magazineIssues = magazines.flatMap(({ title, firstYear, issuesPerYear, issues, pages }) =>
  Array.from({ length: issues }, (_, index) => ({
    title: `${title}, no. ${index + 1}`, authors: [], firstPublished: firstYear + Math.floor(index / issuesPerYear), pages,
    languages: ['en'],
  })))

/** Fills a reader's library up to 5,000 books, as if they had been imported last week. */
export async function addImportedCollection(tx: Db, userId: string, today: Day) {
  // There are 1,444 issues to draw from, so 5,000 works are reached if the catalogue already has
  // at least 3,556. With 4,200 works, the first 800 issues are used.
  const missingWorkCount = Math.max(0, collectionSize - await tx.$count(works))
  await findOrAddWorks(tx, magazineIssues.slice(0, missingWorkCount))
  // Rereads are left out, since they are further rows for a work that is already counted.
  const ownBooks = await firstRow<{ count: number }>(tx, sql`
    select count(*)::int as count from user_books where user_id = ${userId} and reread_index = 0`)
  const missingBookCount = collectionSize - (ownBooks?.count ?? 0)

  const importedOn = addDays(today, -6)
  setClock(noonOf(importedOn))
  await importBooks(tx, userId, missingBookCount, importedOn)
  await awardBadges(tx, userId, { today: importedOn, fromImport: true })
  setClock(null)
}

async function importBooks(tx: Db, userId: string, count: number, importedOn: Day) {
  // The values derive from a hash of the title, so they don't change from run to run. A hash of
  // 108 gives a book added 108 days before the import, with the status `read` (8 < 62), a finish
  // date (108 % 5 = 3) and the rating 3 + 3 / 2.0 = 4.5. The `2.0` keeps the half stars that an
  // integer division would drop.
  await tx.execute(sql`
    with chosen_works as (
      select id, coalesce(pages, 200) as pages, abs(hashtext(title)) as hash
      from works where id not in (select work_id from user_books where user_id = ${userId})
      order by hash limit ${count}
    ), books as (
      select *, ${importedOn}::date - hash % ${collectingDays}::int as added_on,
        hash % 4 = 0 as is_rated, hash % 5 > 0 as has_finish_date,
        case when hash % 100 < 62 then 'read' when hash % 100 < 98 then 'tbr' else 'dnf' end as status
      from chosen_works
    )
    insert into user_books (user_id, work_id, status, format, page_count, progress_page, percent, rating, finished_on,
      added_on, tbr_on, imported, created_at, updated_at)
    select ${userId}, id, status, 'paper', pages, case status when 'read' then pages else 0 end,
      case status when 'read' then 100 else 0 end,
      case when status = 'read' and is_rated then 3 + hash % 5 / 2.0 end,
      case when status = 'read' and has_finish_date then added_on end,
      added_on, case status when 'tbr' then added_on end, true, added_on + time '12:00', ${noonOf(importedOn).toISOString()}
    from books`)
}

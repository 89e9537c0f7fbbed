/*
 * Imports overlapping files of two services into a library that already has some books, and checks
 * that the resulting readings don't depend on the order of the files. Both files are imported
 * twice, so repeated imports must not add readings either. The result is compared as short texts
 * with `history`. At the end, one date is corrected by hand and both files are imported once more,
 * which must leave the library as it is.
 */
import { expect, it } from 'vitest'
import type { ImportSource } from '@contract/keys'
import type { ImportJob, UserBook } from '@contract/records'
import { waitForBackgroundWork } from '../background'
import { addBook, addWork, setClock, useServer } from '../testing'

const server = useServer()

/**
 * Some finish dates differ by a day, such as 2024/01/21 and 2024/01/20 for Tide, but `history` has
 * one reading for them. Dates that are years apart remain separate readings.
 */
const files: Record<ImportSource, string> = {
  goodreads: `Title,Author,My Rating,Date Read,Date Added,Exclusive Shelf
Tide,Mara Linden,5,2024/01/21,2015/01/02,read
Ebb,Mara Linden,0,,2019/03/01,abandoned
Flood,Mara Linden,3,,2014/01/01,read
Mud,Mara Linden,3,2015/06/02,2015/05/01,read
Kelp,Mara Linden,4,2012/08/01,2012/07/01,read
Silt,Mara Linden,4,,2016/01/01,read
Reef,Mara Linden,0,,2020/01/01,currently-reading
Foam,Mara Linden,4,2019/05/01,2018/01/01,read
Dune,Mara Linden,4,2019/05/01,2018/01/01,currently-reading
Gale,Mara Linden,0,,2024/01/01,currently-reading
Calm,Mara Linden,0,,2024/01/01,currently-reading`,
  storygraph: `Title,Authors,Read Status,Dates Read,Last Date Read,Star Rating
Tide,Mara Linden,read,"2015/07/01-2015/07/10, 2021/03/05, 2024/01/15-2024/01/20",2024/01/20,5
Ebb,Mara Linden,did-not-finish,2019/03/02-2019/03/09,,
Flood,Mara Linden,read,,,
Mud,Mara Linden,read,"2015/06/01, 2019/01/20",,
Silt,Mara Linden,read,,2016/03/04,4
Reef,Mara Linden,currently-reading,"2020/01/01-2020/02/01, 2025/12/01-",,
Moor,Mara Linden,did-not-finish,2017/03/01-2017/03/04,,1
Foam,Mara Linden,currently-reading,2025/11/03-,,
Dune,Mara Linden,read,2019/05/01,,4
Gale,Mara Linden,did-not-finish,2024/02/01-2024/02/09,,
Calm,Mara Linden,paused,2024/02/01-,,`,
}

/** Readings with their finish years. Ebb and Mud were finished in Ruvo, and Kelp is DNF there. */
const history = [
  'Calm paused', 'Dune read 2019 ****', 'Dune reading', 'Ebb read 2025', 'Flood read ***', 'Foam read 2019 ****',
  'Foam reading', 'Gale dnf', 'Kelp dnf', 'Kelp read 2012 ****', 'Moor dnf *', 'Mud read 2015 ***', 'Mud read 2019',
  'Mud read 2025', 'Reef read 2020', 'Reef reading', 'Silt read 2016 ****', 'Tide read 2015', 'Tide read 2021',
  'Tide read 2024 *****',
]

it.each([['goodreads', 'storygraph'], ['storygraph', 'goodreads']] as const)(
  'builds the same reading history in each order of the files, beginning with %s', async (...sources) => {
    // Later than all dates in the files and in the prepared library.
    setClock('2026-01-10T20:00:00Z')
    const ada = await server.reader('ada')
    const unratedBook = { addedOn: '2025-12-01', rating: null }
    for (const title of ['Ebb', 'Mud']) {
      const workId = await addWork(server.db, title)
      // The files only know that Ebb was abandoned in 2019, which adds nothing to this finished
      // reading. Mud keeps its readings of 2015 and 2019 beside it.
      await addBook(server.db, ada, { ...unratedBook, workId, status: 'read', finishedOn: '2025-12-20' })
    }
    await addBook(server.db, ada, { ...unratedBook, workId: await addWork(server.db, 'Kelp'), status: 'dnf' })

    const loadBooks = () => ada.get<UserBook[]>('/library')
    async function importFile(source: ImportSource) {
      const { id } = await ada.post<ImportJob>('/imports', { source, csv: files[source] })
      await waitForBackgroundWork()
      await ada.post(`/imports/${id}/commit`)
      return loadBooks()
    }
    // Tide with five stars becomes "Tide read 2024 *****". Only the year is compared, so either
    // file may supply the exact day. Missing years and ratings leave no gap, and sorting makes the
    // order of the library irrelevant.
    const summarize = (books: UserBook[]) => books.map(({ book, status, finishedOn, rating }) =>
      [book.title, status, finishedOn?.slice(0, 4), '*'.repeat(rating ?? 0)].filter(Boolean).join(' ')).sort()

    for (const source of [...sources, ...sources]) await importFile(source)
    expect(summarize(await loadBooks())).toEqual(history)

    // Another import doesn't overwrite a corrected date.
    const wrongReading = (await loadBooks()).find(each => each.finishedOn === '2021-03-05')
    // Only the StoryGraph file has this reading of Tide, and it still says 2021/03/05. Importing
    // it again must neither restore that date nor add a second reading.
    await ada.patch(`/library/${wrongReading?.id}`, { finishedOn: '2020-03-05', localDate: '2026-01-10' })
    const correctedBooks = await loadBooks()
    for (const source of sources) expect(await importFile(source)).toEqual(correctedBooks)
  })

/*
 * Runs lists exported from Goodreads through the import API and then searches for the imported
 * books by the names of their series. Before each test, Ada's library is filled by a complete
 * import, so the tests start from five volumes, one of which was in the catalogue beforehand.
 * Creating a job, waiting for the background work and committing must happen in this order, which
 * importBooks takes care of.
 */
import { beforeEach, expect, it } from 'vitest'
import type { ImportJob, SearchResponse, UserBook } from '@contract/records'
import { waitForBackgroundWork } from '../background'
import { addWork, useServer, type TestReader } from '../testing'

const server = useServer()
let ada: TestReader

beforeEach(async () => {
  ada = await server.reader('ada')
  // The catalogue already has one of the volumes.
  await addWork(server.db, 'Ebb', { firstPublished: 2001 })
  // The list is declared further down, which works because this callback runs after the module has
  // been evaluated.
  await importBooks(volumes)
})

const volumes = [
  '"Ebb (Harbour Nights, #1)",Mara Linden,2001',
  '"Ebb and Flow (Harbour Nights, #2; The Tides of L’Aquila (2011), #0.5)",Mara Linden,2002',
  '"The Making of Harbour Nights",Eva Storm,2004',
  '"Persuasion",Jane Austen,1817',
  '"The Moon (Austin Chronicles, #1)",Ada Berg,1963',
]

async function importBooks(lines: string[]) {
  const csv = ['Title,Author,Original Publication Year', ...lines].join('\n')
  const { id } = await ada.post<ImportJob>('/imports', { source: 'goodreads', csv })
  await waitForBackgroundWork()
  return ada.post(`/imports/${id}/commit`)
}

it.each([
  // Books with the name of the series in their title come first.
  ['harbour nights', ['The Making of Harbour Nights', 'Ebb', 'Ebb and Flow']],
  ['harbor nihgts', ['The Making of Harbour Nights', 'Ebb', 'Ebb and Flow']],
  ['linden harbour', ['Ebb', 'Ebb and Flow']],
  ['the harbour nights 2', ['The Making of Harbour Nights', 'Ebb', 'Ebb and Flow']],
  ['aquila', ['Ebb and Flow']],
  // A mistyped author comes before a series with the same name.
  ['austin', ['Persuasion', 'The Moon']],
  // Only the series of the second volume has the word “the”.
  ['the ebb', ['Ebb', 'Ebb and Flow']],
])('finds the imported volumes of a series by “%s”', async (text, titles) => {
  const { results } = await ada.get<SearchResponse>(`/books/search?q=${encodeURIComponent(text)}`)
  // Comparing whole lists checks the order and also that nothing else is found: “linden harbour”
  // must leave out the book by Eva Storm.
  expect(results.map(book => book.title)).toEqual(titles)
})

it('shows a book under the title that was typed, even if a series has nearly the same name', async () => {
  const titles = { en: 'The Kestrel', de: 'Der kleine Kestrel' }
  await addWork(server.db, titles.en, { titles, authors: ['Jo Berg'] })
  await importBooks(['"The Sun (Kestrel Hill, #1)",Ada Berg,1964', '"The Star (Kestrel Hill, #2)",Ada Berg,1965'])
  // With this locale the book would normally appear as “Der kleine Kestrel”, so the English title
  // has to come from the typed text.
  await ada.patch('/me/settings', { locale: 'de' })
  const { results: [book] } = await ada.get<SearchResponse>('/books/search?q=The%20Kestrel')
  expect(book?.title).toBe('The Kestrel')
})

it('doesn’t mistake a volume for the book that has the name of the series', async () => {
  // Five of the six lines are in the library since beforeEach, so one book is added.
  expect(await importBooks([...volumes, '"Harbour Nights (Harbour Nights, #3)",Mara Linden,2005'])).toEqual({ added: 1, updated: 0 })
  expect(await importBooks(volumes)).toEqual({ added: 0, updated: 0 })
  const books = await ada.get<UserBook[]>('/library')
  expect(books.map(({ book }) => book.title).sort()).toEqual(['Ebb', 'Ebb and Flow', 'Harbour Nights', 'Persuasion', 'The Making of Harbour Nights', 'The Moon'])
})

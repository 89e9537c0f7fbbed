/*
 * Checks which of a work's titles readers and guests get from the API: in book details, the
 * library, shared bookcases and search results. Before each test, one novel with a Spanish, a
 * German and an English title goes directly into the catalogue, and the tests then send requests
 * as readers with different languages. The expected title depends on the reader's own copy, the
 * chosen or requested language and the words of a search, with English where none of these
 * decides.
 */
import { beforeEach, expect, it } from 'vitest'
import type {
  BookDetail, Id, MemberCase, PublicCase, SearchResponse, ShelfShareLink, UserBook,
} from '@contract/records'
import { setClock, useServer, type TestReader } from '../testing'
import { findOrAddWorks } from './works'

const server = useServer()
const localDate = '2025-03-10'
let solitudeId: Id

/**
 * There is deliberately no Dutch, Polish or French title, so readers with these languages show
 * what happens when their own is missing.
 */
const titles = { es: 'Cien años de soledad', de: 'Hundert Jahre Einsamkeit', en: 'One Hundred Years of Solitude' }

beforeEach(async () => {
  // The same day as `localDate`, so the books are not finished in the future.
  setClock('2025-03-10T20:00:00Z')
  ;[solitudeId = ''] = await server.db.transaction(tx => findOrAddWorks(tx, [{
    title: titles.es, titles, authors: [{ name: 'Gabriel García Márquez' }], editions: [{ isbn: '9783462053449' }],
  }]))
})

async function readerIn(locale: string): Promise<TestReader> {
  const reader = await server.reader(`reader${locale}`)
  await reader.patch('/me/settings', { locale })
  return reader
}

const titleFor = async (reader: TestReader) => (await reader.get<BookDetail>(`/books/${solitudeId}`)).title
/**
 * Without `title`, the server has to pick the title of the new copy itself.
 */
const addToLibrary = async (reader: TestReader, title?: string) =>
  (await reader.post<UserBook>('/library', { bookId: solitudeId, status: 'read', localDate, title })).book.title

it('shows a title in the reader’s language, else in English, but keeps the title of their own copy', async () => {
  const polish = await readerIn('pl')
  const german = await readerIn('de')
  expect([await titleFor(german), await titleFor(polish)]).toEqual([titles.de, titles.en])

  expect(await addToLibrary(german)).toBe(titles.de)
  // The work has no French title, so without the copy this reader would now get the English one.
  await german.patch('/me/settings', { locale: 'fr' })
  expect(await titleFor(german)).toBe(titles.de)
  const [{ id }] = await german.get<[UserBook]>('/library')
  // The new reading takes over the title of the earlier copy, although the reader's language is
  // French by now.
  expect((await german.post<UserBook>(`/library/${id}/reread`)).book.title).toBe(titles.de)

  expect(await addToLibrary(polish, 'Sto lat samotności')).toBe('Sto lat samotności')
})

it('shows titles in the language of the requesting device until the reader chooses one', async () => {
  const ada = await server.reader('ada')
  const titleOn = async (device: string) => {
    const response = await ada.send('GET', `/books/${solitudeId}`, undefined, { 'Accept-Language': device })
    return (await response.json() as BookDetail).title
  }
  // Swedish is not among the app's languages, so the phone's next choice counts, and `de-AT` has
  // to match the title stored under `de`.
  const [phone, laptop] = ['sv,de-AT;q=0.9,en;q=0.8', 'en-GB,en;q=0.9']
  // Requests with different languages overlap here, so a language kept in state shared between
  // requests could end up in the wrong response.
  const simultaneousRequests = [phone, laptop, phone, laptop].map(titleOn)
  expect(await Promise.all(simultaneousRequests)).toEqual([titles.de, titles.en, titles.de, titles.en])
  await ada.patch('/me/settings', { locale: 'es' })
  expect(await titleOn(laptop)).toBe(titles.es)

  // Null removes the choice, so the language of the device counts again.
  await ada.patch('/me/settings', { locale: null })
  const book = { bookId: solitudeId, status: 'tbr', localDate }
  await ada.send('POST', '/library', book, { 'Accept-Language': phone })
  expect(await titleOn(laptop), 'the copy keeps the title from the phone').toBe(titles.de)
})

// Differences in case and an added subtitle, after a colon, dash or full stop, still lead to the
// catalogue's German title. The Dutch title matches none of the known ones, so it is stored as
// submitted.
it.each([
  ['HUNDERT JAHRE EINSAMKEIT', titles.de],
  ['Hundert Jahre Einsamkeit: Roman', titles.de],
  ['Hundert Jahre Einsamkeit – Sonderausgabe', titles.de],
  ['Hundert Jahre Einsamkeit. Die Geschichte einer Familie', titles.de],
  ['Honderd jaar eenzaamheid', 'Honderd jaar eenzaamheid'],
])('stores a copy with the title “%s” as “%s”', async (submittedTitle, storedTitle) => {
  expect(await addToLibrary(await readerIn('nl'), submittedTitle)).toBe(storedTitle)
})

it('chooses between the Spanish and the Portuguese title of a copy by its accents', async () => {
  const chocolate = { es: 'Como agua para chocolate', pt: 'Como água para chocolate' }
  const [bookId] = await server.db.transaction(tx => findOrAddWorks(tx, [{
    title: chocolate.es, titles: chocolate, authors: [{ name: 'Laura Esquivel' }],
  }]))
  // Without accents and capitals both titles are the same, so only "Agua" or "Água" tells them
  // apart. The stored title has the catalogue's small letter, not the submitted capital.
  for (const [language, title] of [['es', 'Como Agua para Chocolate'], ['pt', 'Como Água para Chocolate']] as const) {
    const reader = await readerIn(language)
    const userBook = await reader.post<UserBook>('/library', { bookId, status: 'read', localDate, title })
    expect(userBook.book.title).toBe(chocolate[language])
  }
})

it('shows guests the titles that a bookcase has for its owner, and readers the titles in their own language', async () => {
  const [german, polish] = [await readerIn('de'), await readerIn('pl')]
  await german.patch('/me/privacy', { shelvesVisibility: 'everyone' })
  await addToLibrary(german)
  const { token } = await german.post<ShelfShareLink>('/share-link')
  // A guest gets the German title of the owner's copy. The Polish reader below has no copy and no
  // Polish title, and so gets the English one.
  expect((await server.guest.get<PublicCase>(`/public/k/${token}`)).books).toMatchObject([{ title: titles.de }])
  expect((await polish.get<MemberCase>(`/k/${token}`)).books).toMatchObject([{ book: { title: titles.en } }])
})

// The reader is Dutch, so the English title is the fallback. Words from the German title select
// that title, even misspelled as in "hunderd", while the author's name alone says nothing about
// the language.
it.each([
  // An ISBN selects the title in the language of its edition.
  ['9783462053449', titles.de],
  ['einsamkeit marquez', titles.de],
  ['garcia marquez', titles.en],
  ['hunderd jahre einsamkeit', titles.de],
  ['garcia markuez', titles.en],
  ['solitude', titles.en],
])('shows the result of a search for “%s” as “%s”', async (text, title) => {
  const { results } = await (await readerIn('nl')).get<SearchResponse>(`/books/search?q=${encodeURIComponent(text)}`)
  expect(results.map(book => book.title)).toEqual([title])
})

it('shows the books of a series in the reader’s language if the search only names the series', async () => {
  const volumes = [['The Hunger Games', 'Tödliche Spiele'], ['Catching Fire', 'Gefährliche Liebe']]
  // "Catching Fire" doesn't contain the name of the series, so a search for "hunger games" finds
  // it through `otherTitles`.
  await server.db.transaction(tx => findOrAddWorks(tx, volumes.map(([en = '', de = ''], index) => ({
    title: en, titles: { en, de: `Die Tribute von Panem – ${de}` }, otherTitles: ['The Hunger Games'], firstPublished: 2008 + index,
    authors: [{ name: 'Suzanne Collins' }],
  }))))
  // The text goes into the address as it is, so callers must write spaces as `%20`.
  const find = async (reader: TestReader, text: string) =>
    (await reader.get<SearchResponse>(`/books/search?q=${text}`)).results.map(book => book.title)
  const [german, dutch] = [await readerIn('de'), await readerIn('nl')]
  expect(await find(german, 'hunger%20games'))
    .toEqual(['Die Tribute von Panem – Tödliche Spiele', 'Die Tribute von Panem – Gefährliche Liebe'])
  // These words fit the German name of the series, which both volumes share, so they don't select
  // a language and the Dutch reader gets the English titles.
  expect(await find(dutch, 'die%20van%20panem')).toEqual(['The Hunger Games', 'Catching Fire'])
  // "Liebe" occurs only in the second German title. The search therefore names one book, and shows
  // it under the title that was searched for.
  expect(await find(dutch, 'tribute%20panem%20liebe')).toEqual(['Die Tribute von Panem – Gefährliche Liebe'])
})

/*
 * Checks through the HTTP search which works a reader finds and in what order, and through
 * `findOrAddWorks` which descriptions count as a known work. Before each test the same eight works
 * are added and `ada` becomes the reader whose requests `find` sends. The expected lists depend on
 * these works, so a new one that matches "harbour", "berg" or "gulls" changes several tests at
 * once.
 */
import { beforeEach, expect, it } from 'vitest'
import type { SearchResponse } from '@contract/records'
import { addBook, useServer, type TestReader } from '../testing'
import { findOrAddWorks } from './works'

const server = useServer()
let ada: TestReader

beforeEach(async () => {
  ada = await server.reader('ada')
  // The works overlap on purpose: "Harbour" is a whole title, the start of one, a word inside one
  // and an author's first name. "Gulls" is a second title of two works, so it acts like the name
  // of a series. Some works have no languages or genres, which the filter cases need.
  await server.db.transaction(tx => findOrAddWorks(tx, [
    {
      title: 'The Quiet Harbour', otherTitles: ['De stille haven'], authors: [{ name: 'Mára Lindén' }], genres: ['crime'],
      languages: ['en', 'nl'], editions: [{ isbn: '0306406152' }],
    },
    { title: 'Harbour', authors: [{ name: 'Jo Berg' }], languages: ['de'], firstPublished: 2001 },
    { title: 'Harbour Lights', authors: [{ name: 'Jo Berg' }], firstPublished: 2003 },
    { title: 'Tide', authors: [{ name: 'Harbour Smith' }], firstPublished: 1999 },
    { title: 'Storm', authors: [{ name: 'Jo Berg' }, { name: 'Ann Tolkien' }], firstPublished: 1990 },
    { title: 'L’Écume d’hier', authors: [{ name: 'Zoé d\'Ormesson' }] },
    { title: 'Salt & Ebb', otherTitles: ['Gulls'], authors: [{ name: 'Eva Rand' }], firstPublished: 2011 },
    { title: 'The 5th Gull', otherTitles: ['Gulls'], authors: [{ name: 'Eva Rand' }], firstPublished: 2012 },
  ]))
})

/**
 * Takes a query string that is already encoded. A suggestion replaces the titles, so a case that
 * expects an empty list also proves that nothing was suggested, and a case that expects a string
 * proves that there was a suggestion.
 */
async function find(query: string) {
  const { results, suggestion } = await ada.get<SearchResponse>(`/books/search?${query}`)
  return suggestion ?? results.map(book => book.title)
}

// The two ISBN cases are one number in two forms: 0306406152 loses its check digit 2, gets the
// prefix 978 and ends in the new check digit 7. An ISBN also finds its work despite filters that
// don't fit, here French and horror. Otherwise `lang=nl,fr` drops the German "Harbour" but keeps
// works without languages, while `genre=crime` drops works without genres. `%25` arrives as a
// percent sign, which must not act as a wildcard that matches every title.
it.each([
  // The order is: exact title, beginning of a title, author, words anywhere.
  ['q=harbour', ['Harbour', 'Harbour Lights', 'Tide', 'The Quiet Harbour']],
  ['q=stille%20haven', ['The Quiet Harbour']],
  ['q=linden%20quiet', ['The Quiet Harbour']],
  ['q=0-306-40615-2', ['The Quiet Harbour']],
  ['q=9780306406157', ['The Quiet Harbour']],
  ['q=quite%20harbor', ['The Quiet Harbour']],
  ['q=tolkein', ['Storm']],
  ['q=hrabour%20qiuet', ['The Quiet Harbour']],
  ['q=quietharbour%20linden', ['The Quiet Harbour']],
  ['q=quite%20storm', []],
  ['q=ecume%20hier%20ormesson', ['L’Écume d’hier']],
  ['q=l%27écume', ['L’Écume d’hier']],
  // Words that readers add to a title, and other spellings of numbers.
  ['q=quiet%20harbour%20by%20linden', ['The Quiet Harbour']],
  ['q=l%27écume%20d%27hier%20d%27ormesson', ['L’Écume d’hier']],
  ['q=salt%20and%20ebb', ['Salt & Ebb']],
  ['q=der%20storm', ['Storm']],
  ['q=Storm.%20Ein%20Roman%20vom%20Meer', ['Storm']],
  ['q=fifth%20gull', ['The 5th Gull']],
  ['q=gulls%202', ['Salt & Ebb', 'The 5th Gull']],
  ['q=gulls%20band%202', ['Salt & Ebb', 'The 5th Gull']],
  ['q=gulls%20część%202', ['Salt & Ebb', 'The 5th Gull']],
  // Small words before the name of a series.
  ['q=the%20gulls', ['Salt & Ebb', 'The 5th Gull']],
  ['q=los%20de%20gulls', ['Salt & Ebb', 'The 5th Gull']],
  ['q=ceux%20de%20gulls%20tome%202', ['Salt & Ebb', 'The 5th Gull']],
  // Articles with an apostrophe that the title doesn't have.
  ['q=l%27gulls', ['Salt & Ebb', 'The 5th Gull']],
  ['q=L’Gulls%20tome%202', ['Salt & Ebb', 'The 5th Gull']],
  ['q=dell’harbour%20lights', ['Harbour Lights']],
  ['q=d%27ebb', ['Salt & Ebb']],
  ['q=d%27har', []],
  ['q=qu%27ecume%20hier', ['L’Écume d’hier']],
  ['q=quiet%20harbour%20(german%20edition)', ['The Quiet Harbour']],
  ['q=storm%202', []],
  ['q=stom%20and%202%20gulls', []],
  // The words are too different for a result, so search suggests a correction.
  ['q=stom%20tolkein', 'storm tolkien'],
  ['q=9780306406157&lang=fr&genre=horror', ['The Quiet Harbour']],
  ['q=harbour&limit=1', ['Harbour']],
  ['q=harbour&genre=crime', ['The Quiet Harbour']],
  ['q=harbour&lang=nl,fr', ['Harbour Lights', 'Tide', 'The Quiet Harbour']],
  ['q=%20', []],
  ['q=...', []],
  ['q=%25', []],
  ['q=zzyzx', []],
  ['q=%3F%20(zzyzx)', []],
])('finds only the matching books for %s', async (query, titles) => {
  // Compares the order as well as the titles, so a change in ranking fails here too.
  expect(await find(query)).toEqual(titles)
})

it('sorts equally good matches by their number of readers', async () => {
  expect(await find('q=berg')).toEqual(['Storm', 'Harbour', 'Harbour Lights'])
  const { results } = await ada.get<SearchResponse>('/books/search?q=harbour%20lights')
  // One reader is enough to move "Harbour Lights" from last to first, while the other two keep
  // their order.
  await addBook(server.db, ada, { workId: results[0]?.id })
  expect(await find('q=berg')).toEqual(['Harbour Lights', 'Storm', 'Harbour'])
})

it('searches for a long pasted text within three seconds', async () => {
  // Makes 234 words of one letter each, 468 characters in all. Such words are parts of very many
  // others, so they are a hard case for a search that tolerates typing errors.
  const page = 'a b c d e f g h i j k l m n o p q r s t u v w x y z '.repeat(9)
  const startedAt = performance.now()
  expect(await find(`q=${encodeURIComponent(page)}`)).toEqual([])
  expect(performance.now() - startedAt).toBeLessThan(3000)
})

it('recognises a known work by ISBN, or by title and author, and adds missing data', async () => {
  const [sameTitle, sameIsbn, translated, otherAuthor, wrongIsbn]
    = await server.db.transaction(tx => findOrAddWorks(tx, [
      { title: 'Harbour', authors: [{ name: 'JO  BERG' }], pages: 200, editions: [{ isbn: '9780000000002' }] },
      { title: 'Something else', authors: [{ name: 'M. Linden' }], pages: 300, editions: [{ isbn: '9780306406157' }] },
      { title: 'De stille haven', authors: [{ name: 'Mara Linden' }] },
      { title: 'Harbour', authors: [{ name: 'Eva Berg' }] },
      { title: 'Harbour', authors: [{ name: 'Ann Storm' }], editions: [{ isbn: '9780306406157' }] },
    ]))
  // Three works are now called "Harbour", by Jo Berg, Eva Berg and Ann Storm. `idOf` takes the
  // first, so the check of `sameTitle` also relies on Jo Berg's work being sorted before the other
  // two.
  const { results } = await ada.get<SearchResponse>('/books/search?q=harbour')
  const idOf = (title: string) => results.find(book => book.title === title)?.id
  expect(sameTitle).toBe(idOf('Harbour'))
  expect([sameIsbn, translated]).toEqual([idOf('The Quiet Harbour'), idOf('The Quiet Harbour')])
  expect(results.find(book => book.id === sameTitle)).toMatchObject({ pages: 200, isbn: '9780000000002' })
  // Two results mean that the descriptions by Eva Berg and Ann Storm became two separate works.
  // Ann Storm's has the ISBN of "The Quiet Harbour" but shares neither title nor author with it,
  // and an ISBN alone isn't enough.
  expect(results.filter(book => [otherAuthor, wrongIsbn].includes(book.id))).toHaveLength(2)
  // The work with this ISBN doesn't get the other title, since a reader may have mistyped the ISBN.
  expect(await find('q=something%20else')).toEqual([])
})

it('recognises “Volume One” in any language, but not “Book One”, which may contain several volumes', async () => {
  const add = (...titles: string[]) => server.db.transaction(tx =>
    findOrAddWorks(tx, titles.map(title => ({ title, authors: [{ name: 'Eva Rand' }] }))))
  const volumes = await add('Terns: Volume One', 'Terns: Volume Two')
  const firstVolumeTitles = [
    'Terns, Tome 1', 'Terns – Deel een', 'Terns, Bd. 01', 'Terns. Volumen 1', 'Terns. Tom I', 'Terns. Część pierwsza',
  ]
  // The set reduces six ids to one, so every spelling must lead to the first volume. For example,
  // `normalizeTitle` reads "01" as the number 1 and writes "volume 1" for both "tome 1" and
  // "volume one". It keeps "book 1" apart, which the last check relies on.
  expect(new Set(await add(...firstVolumeTitles))).toEqual(new Set(volumes.slice(0, 1)))
  expect(await add('Terns, Tome 2')).toEqual(volumes.slice(1))
  expect(volumes).not.toContain((await add('Terns: Book One'))[0])
})

it('finds a known work by a title that was added later', async () => {
  const titles = { fr: 'L’Aube d’Ostende' }
  // The title and author lead to the "Tide" added before each test, although the year is missing
  // here. A title given for a language in `titles` can also be the one shown, unlike "De stille
  // haven" in `otherTitles`, which finds its work under the main title.
  await server.db.transaction(tx => findOrAddWorks(tx, [{ title: 'Tide', titles, authors: [{ name: 'Harbour Smith' }] }]))
  expect(await find('q=aube%20ostende')).toEqual([titles.fr])
})

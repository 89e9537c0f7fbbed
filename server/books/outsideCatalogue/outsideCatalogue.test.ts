/*
 * Runs searches, scans and book pages against a server whose outside catalogue is a fake, and
 * checks both what readers get and which paths the fake was asked for. The recorded paths are the
 * evidence for whatever must not be requested twice, or at all. Outages and retries depend on the
 * clock, so tests move it instead of waiting. Lookups go on after a response, so tests wait for
 * the background work before they check its results. The table at the end tests the conversion of
 * subjects without any request.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import type { Author, BookDetail, CoverChoice, SearchResponse } from '@contract/records'
import { waitForBackgroundWork } from '../../background'
import { addWork, setClock, useServer, type TestReader } from '../../testing'
import { useFakeCatalogue } from '../../testing/fakeCatalogue'
import { findOrAddWorks } from '../works'
import { genresOf, tagsOf } from './subjects'

const server = useServer()
const catalogue = useFakeCatalogue()
const otherHost = useFakeCatalogue()
let ada: TestReader

beforeEach(async () => {
  // The catalogue and its covers share one fake, so its list of paths shows searches and cover
  // downloads in the order in which they arrived.
  Object.assign(server.config, { catalogueUrl: catalogue.address, catalogueCoversUrl: catalogue.address })
  setClock('2025-03-10T20:00:00Z')
  ada = await server.reader('ada')
})

/**
 * The ISBN with ten digits is the same number as 9780306406157, which the tests expect back. The
 * second entry is no ISBN and has to be ignored. Cover 7 is requested as `/b/id/7-L.jpg`.
 */
const harbour = {
  key: '/works/OL1W', title: 'The Quiet Harbour', author_name: ['Mara Linden'], author_key: ['OL1A'],
  first_publish_year: 2019, number_of_pages_median: 300, isbn: ['0306406152', 'no number'], language: ['eng', 'dut'],
  subject: ['Fiction, mystery & detective, general', 'Short stories', 'nyt:fiction=2020'], cover_i: 7,
}
/**
 * The query goes into the address as it is, so callers encode spaces themselves and can append
 * parameters such as `&limit=1`.
 */
const search = (query: string, path = '') => ada.get<SearchResponse>(`/books/search${path}?q=${query}`)

it('stores the results of the outside catalogue with their covers', async () => {
  // Only one of the three may become a result: the second has no key, and the third is the same
  // title and author under another key.
  catalogue.works = { harbour: [harbour, { title: 'Without a key' }, { ...harbour, key: '/works/OL2W' }] }
  expect(await search('harbour&defer=true')).toEqual({ results: [], suggestion: null, pending: true })

  const { results: [found, ...others] } = await search('harbour', '/remote')
  expect(others).toEqual([])
  expect(found).toMatchObject({
    title: 'The Quiet Harbour', authors: [{ name: 'Mara Linden' }], firstPublished: 2019, pages: 300,
    isbn: '9780306406157', coverTint: expect.stringMatching(/^#3B5B/),
  })
  expect((await server.guest.send('GET', found?.coverUrl?.replace('/api', '') ?? '')).status).toBe(200)
  expect((await search('9780306406157&limit=1')).results[0]?.id).toBe(found?.id)
  expect((await search('harbour', '/remote')).results[0]?.id).toBe(found?.id)
  // The book is listed in English and Dutch, so a text search for German leaves it out. A search
  // for its ISBN, below, finds it in spite of the language.
  expect((await search('harbour&lang=de', '/remote')).results).toEqual([])
  catalogue.works = { 9780306406157: [harbour] }
  expect((await search('9780306406157&lang=de', '/remote')).results).toHaveLength(1)
})

it('searches the outside catalogue at once unless the client defers it', async () => {
  catalogue.works = { 9780306406157: [harbour] }
  expect((await search('9780306406157&limit=1')).results[0]?.title).toBe('The Quiet Harbour')
  expect((await search('9780000000002')).results).toEqual([])
})

it('searches the outside catalogue only after a pause in typing, and counts only these searches towards the rate limit', async () => {
  // Four remote searches follow, of which two are overtaken by the fuller text. If those counted
  // as well, the fourth would exceed the limit of three.
  server.config.rateLimits.remoteSearch.calls = 3
  catalogue.works = { harbour: [harbour] }
  for (const [partialText, fullText] of [['har', 'harbour'], ['harb', 'harbour']] as const) {
    const responses = [search(partialText, '/remote')]
    await new Promise(resolve => { setTimeout(resolve, 100) })
    responses.push(search(fullText, '/remote'))
    expect((await Promise.all(responses)).map(({ results }) => results.length)).toEqual([0, 1])
  }
  expect(catalogue.requestedPaths.filter(path => path === '/search.json')).toHaveLength(2)
})

it('shows similar titles of its own catalogue before results of the outside catalogue', async () => {
  await addWork(server.db, 'Harbor Nights')
  catalogue.works = { 'harbour nights': [{ ...harbour, title: 'Harbour Nights' }] }
  const titles = async () => (await search('harbour%20nights')).results.map(book => book.title)
  catalogue.broken = true
  expect(await titles()).toEqual(['Harbor Nights'])
  // The failed search has recorded an outage, which lasts a minute. Without this step, the next
  // search would still show only the server's own title.
  setClock('2025-03-10T20:10:01Z')
  catalogue.broken = false
  expect(await titles()).toEqual(['Harbor Nights', 'Harbour Nights'])
})

it('sends no requests for a minute after a failed search', async () => {
  catalogue.broken = true
  expect(await ada.errorCode('GET', '/books/search/remote?q=harbour')).toBe('provider_unavailable')
  Object.assign(catalogue, { broken: false, requestedPaths: [], works: { harbour: [harbour] } })
  // The fake works again by now, so this error comes from the recorded outage. Bob gets it too,
  // since the outage is stored in the database and not for one reader.
  expect(await ada.errorCode('GET', '/books/search/remote?q=tide')).toBe('provider_unavailable')
  const bob = await server.reader('bob')
  expect(await bob.errorCode('GET', '/books/search?q=harbour')).toBe('provider_unavailable')
  expect((await search('tide&defer=true')).pending).toBe(true)
  expect(catalogue.requestedPaths).toEqual([])

  // The outage was recorded at 20:00:00. A minute before 20:01:01 is 20:00:01, so the record is
  // now too old to count.
  setClock('2025-03-10T20:01:01Z')
  expect((await search('harbour', '/remote')).results).toHaveLength(1)
})

it('sends requests again as soon as a reader’s repeated search succeeds', async () => {
  const bob = await server.reader('bob')
  const [adasIsbn, bobsIsbn, newIsbn] = ['9780306406157', '9783161484100', '9780000000002']
  const scan = async (reader: TestReader, isbn: string) => (await reader.send('GET', `/books/search?q=${isbn}`)).status
  // Each request uses up one status. Ada's second scan repeats her failed search and is sent
  // despite the outage, but Bob's first scan is not: three errors, two requests.
  catalogue.errorStatuses = [503, 503]
  expect([await scan(ada, adasIsbn), await scan(ada, adasIsbn), await scan(bob, bobsIsbn)]).toEqual([503, 503, 503])
  expect(catalogue.requestedPaths).toHaveLength(2)
  // Ada's repeated scan succeeds and ends the outage early, so a new ISBN is sent without any
  // change of the clock.
  expect([await scan(ada, adasIsbn), await scan(ada, newIsbn)]).toEqual([200, 200])

  // During the next outage, Bob may still repeat the search that failed in the first one.
  catalogue.errorStatuses = [503]
  expect([await scan(ada, newIsbn), await scan(bob, bobsIsbn)]).toEqual([503, 200])
})

it('waits and retries if the outside catalogue’s rate limit is exceeded', async () => {
  // Both 429 responses are answered with a pause and another attempt within the same search, so
  // the reader only sees the third response. A rate limit counts as an outage only after a minute
  // of such attempts.
  Object.assign(catalogue, { errorStatuses: [429, 429], works: { harbour: [harbour] } })
  expect((await search('harbour', '/remote')).results).toHaveLength(1)
})

it('sends a reader’s search before waiting background lookups', async () => {
  server.config.cataloguePauseMs = 400
  for (const title of ['Ebb', 'Ebbing', 'Ebb and Flood']) await addWork(server.db, title)
  await search('ebb&defer=true')
  await search('ebb%20and%20flood&defer=true')
  catalogue.works = { 9780306406157: [harbour] }
  expect((await search('9780306406157')).results).toHaveLength(1)
  // Three cover lookups and the scan make four searches. Fewer than four at this point prove that
  // the scan has overtaken at least one lookup.
  expect(catalogue.requestedPaths.filter(path => path === '/search.json').length).toBeLessThan(4)
  await waitForBackgroundWork()
  server.config.cataloguePauseMs = 0
})

it('retries a failed cover download after an hour', async () => {
  catalogue.works = { Tide: [{ ...harbour, title: 'Tide' }] }
  await addWork(server.db, 'Tide')
  const coverUrl = async () => {
    await search('tide&defer=true')
    await waitForBackgroundWork()
    return (await search('tide&defer=true')).results[0]?.coverUrl
  }
  // The first status lets the search through, and the second makes the cover download fail. The
  // failure sets `look_again_at` to 21:00:00, which is why the second call sends nothing and the
  // one at 21:00:01 succeeds.
  catalogue.errorStatuses = [0, 503]
  expect([await coverUrl(), catalogue.requestedPaths]).toEqual([null, ['/search.json', '/b/id/7-L.jpg']])
  expect([await coverUrl(), catalogue.requestedPaths.length]).toEqual([null, 2])
  setClock('2025-03-10T21:00:01Z')
  expect(await coverUrl()).toMatch(/^\/api\/covers\//)
})

it('shows the title of the edition whose ISBN was scanned', async () => {
  const germanEdition = { docs: [{ title: 'Der stille Hafen (German Edition)', language: ['ger'] }] }
  const work = { ...harbour, isbn: ['9783161484100', '9780306406157'] }
  catalogue.works = { harbour: [work], 9783161484100: [{ ...work, editions: germanEdition }], 9780306406157: [work] }
  // This search stores the ISBN, but not the edition's title. The first scan requests that.
  await search('harbour', '/remote')
  for (let scans = 0; scans < 2; scans++) {
    // The German title belongs to this ISBN alone, and is shown without the addition in brackets.
    // The other ISBN of the same work has to keep the work's title.
    expect((await search('9783161484100&limit=1')).results).toMatchObject([{ title: 'Der stille Hafen' }])
    expect((await search('9780306406157&limit=1')).results).toMatchObject([{ title: 'The Quiet Harbour' }])
  }
  // One text search and the first scan of each ISBN make three. The second round is answered from
  // what the first has stored.
  expect(catalogue.requestedPaths.filter(path => path === '/search.json')).toHaveLength(3)
  expect((await search('quiet%20harbour')).results).toMatchObject([{ title: 'The Quiet Harbour' }])
})

it('shows the outside catalogue’s results for a series in the reader’s language', async () => {
  // The query shares a word only with the German titles, and none with the English ones that the
  // outside catalogue returns. Results must not be dropped because their own titles don't match
  // the text.
  const volumes = [{ en: 'Ebb', de: 'Ebbe über Narland' }, { en: 'Flood', de: 'Flut über Narland' }]
  await server.db.transaction(tx => findOrAddWorks(tx, volumes.map(titles =>
    ({ title: titles.en, titles, authors: [{ name: 'Mara Linden' }] }))))
  const results = volumes.map(({ en }, index) => ({ ...harbour, key: `/works/OL${index}W`, title: en }))
  catalogue.works = { 'those of narland': results }
  expect((await search('those%20of%20narland', '/remote')).results.map(book => book.title)).toEqual(['Ebb', 'Flood'])
})

it('corrects an ISBN that a reader has entered for the wrong book', async () => {
  const localDate = '2025-03-10'
  // An ISBN entered by hand is stored as unverified, so a scan still asks the outside catalogue
  // about it. While that knows nothing, the reader's book is shown.
  const knitting = { title: 'Knitting', author: 'Jo Berg', isbn: '9780306406157', status: 'read', localDate }
  await ada.post('/books/manual', knitting)
  const scan = async () => (await search('9780306406157&limit=1')).results.map(book => book.title)
  expect(await scan()).toEqual(['Knitting'])
  catalogue.works = { 9780306406157: [harbour] }
  expect(await scan()).toEqual(['The Quiet Harbour'])
  // Requests still under way would otherwise end up in the emptied list and look as if the next
  // scan had sent them.
  await waitForBackgroundWork()
  catalogue.requestedPaths = []
  expect([await scan(), catalogue.requestedPaths]).toEqual([['The Quiet Harbour'], []])
  // Knitting loses the ISBN but stays on the reader's shelf.
  expect((await search('knitting&defer=true')).results).toMatchObject([{ isbn: null, myStatus: 'read' }])
})

it('sends no requests if the outside catalogue is switched off', async () => {
  server.config.catalogueUrl = ''
  expect(await search('harbour')).toEqual({ results: [], suggestion: null, pending: false })
  expect(await search('harbour', '/remote')).toEqual({ results: [], suggestion: null, pending: false })
  expect(catalogue.requestedPaths).toEqual([])
})

it('looks up the missing cover of a search result only once', async () => {
  catalogue.works = { Tide: [{ ...harbour, title: 'Tide' }] }
  const tideId = await addWork(server.db, 'Tide')
  await addWork(server.db, 'Tidemark')
  for (let searches = 0; searches < 3; searches++) {
    await search('tide&defer=true')
    await waitForBackgroundWork()
  }
  // Three rounds, but one request for each of the two works. A lookup without a match, as for
  // Tidemark, also sets `looked_up_at` and isn't repeated.
  expect(catalogue.requestedPaths.filter(path => path === '/search.json')).toHaveLength(2)
  const { results } = await search('tide&defer=true')
  expect(results.map(book => [book.title, book.coverUrl !== null])).toEqual([['Tide', true], ['Tidemark', false]])
  expect(results[0]).toMatchObject({ id: tideId, pages: 300, isbn: '9780306406157' })
})

it('ignores results for other books when looking up a cover', async () => {
  // One book has the wrong title and the other the wrong author, so both must match before any
  // data is taken over.
  const otherBooks = [{ ...harbour, title: 'Tide and Harbour' }, { ...harbour, title: 'Tide', author_name: ['Eva Storm'] }]
  catalogue.works = { Tide: otherBooks }
  const tideId = await addWork(server.db, 'Tide')
  await search('tide&defer=true')
  await waitForBackgroundWork()
  expect(await ada.get<BookDetail>(`/books/${tideId}`)).toMatchObject({ coverUrl: null, isbn: null, pages: null })

  // The right book comes last here, with its author's name turned round. Taking the first result,
  // or comparing names letter by letter, would fail.
  catalogue.works = { Ebb: [...otherBooks, { ...harbour, title: 'Ebb', author_name: ['Linden, Mara'] }] }
  const ebbId = await addWork(server.db, 'Ebb')
  await search('ebb&defer=true')
  await waitForBackgroundWork()
  expect(await ada.get<BookDetail>(`/books/${ebbId}`)).toMatchObject({ isbn: '9780306406157', pages: 300 })
})

it('loads the description, editions and author’s dates when a book’s page is first opened', async () => {
  catalogue.works = { 'The Quiet Harbour': [harbour] }
  // The entries test what real data may contain: a description as an object, a cover number of -1
  // before a usable one, a cover that can't be loaded, and an entry of unknown form. Only the
  // edition with a cover is offered, and the bad entry doesn't spoil the others.
  catalogue.otherResponses = {
    '/works/OL1W.json': { description: { type: '/type/text', value: 'A harbour, and who sleeps there.' } },
    '/works/OL1W/editions.json': { entries: [
      { key: '/books/OL1M', isbn_13: ['9780000000002'], publishers: ['Quay'], languages: [{ key: '/languages/dut' }],
        publish_date: 'March 2021', number_of_pages: 310, covers: [-1, 8] },
      { key: '/books/OL2M', isbn_10: ['0306406152'], covers: [404] },
      { unexpected: true },
    ] },
    '/authors/OL1A.json': { birth_date: '3 May 1961' },
  }
  const id = await addWork(server.db, 'The Quiet Harbour')
  await ada.get(`/books/${id}`)
  await waitForBackgroundWork()
  const detail = await ada.get<BookDetail>(`/books/${id}`)
  expect(detail.description).toBe('A harbour, and who sleeps there.')
  const { editions } = await ada.get<CoverChoice>(`/books/${id}/covers`)
  expect(editions).toMatchObject([{ publisher: 'Quay', language: 'nl', year: 2021 }])
  expect((await ada.get<Author>(`/authors/${detail.authors[0]?.id}`)).birthDate).toBe('3 May 1961')
})

it('returns other editions once their covers have loaded, whether or not the book’s page was opened before', async () => {
  const editionsWithCovers = async (title: string, isbn: string, isPageOpened: boolean) => {
    catalogue.works[title] = [{ ...harbour, key: `/works/${title}`, title, isbn: [isbn] }]
    catalogue.otherResponses[`/works/${title}/editions.json`] = { entries: [{ key: `/books/${title}`, isbn_13: [isbn], covers: [8] }] }
    const id = await addWork(server.db, title)
    if (isPageOpened) await ada.get(`/books/${id}`)
    // There is no wait for background work here, since the response itself has to wait for the
    // covers. If the page was opened before, the request joins the lookup in `pendingDetails`. A
    // new lookup would find `detailed_at` set and return at once, without editions.
    return (await ada.get<CoverChoice>(`/books/${id}/covers`)).editions
  }
  expect(await editionsWithCovers('Ebb', '9780000000002', false)).toHaveLength(1)
  expect(await editionsWithCovers('Flood', '9780000000019', true)).toHaveLength(1)
})

it('lets only the first reader wait long for covers that never arrive, and records no outage', async () => {
  // `lastTimeoutAt` outlives this test. Setting the clock a day back keeps the timeout recorded
  // here from shortening the waits of tests that run at the usual time.
  setClock('2025-03-09T20:00:00Z')
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  catalogue.silent = true
  const isLoadedAfter = async (title: string, waitMs: number) => {
    const id = await addWork(server.db, title)
    catalogue.requestedPaths = []
    let isLoaded = false
    const request = ada.get(`/books/${id}/covers`).then(() => { isLoaded = true })
    // The timers may only be advanced once the request has gone out, or the timeout to be tested
    // might not have started.
    await expect.poll(() => catalogue.requestedPaths, { interval: 0 }).toHaveLength(1)
    vi.advanceTimersByTime(waitMs)
    // Advancing the timers doesn't deliver the response at once. These calls give it time to
    // arrive, without a real timer.
    for (let calls = 0; calls < 5; calls++) await ada.get('/library')
    const wasLoaded = isLoaded
    vi.advanceTimersByTime(10_000)
    await request
    return wasLoaded
  }
  // The first wait lasts 10 seconds, so nothing has arrived after 9. Its timeout shortens the next
  // wait to one second, for Flood. At 20:01:01 that minute is over, and Tide has the long wait
  // again.
  expect(await isLoadedAfter('Ebb', 9000)).toBe(false)
  expect(await isLoadedAfter('Flood', 1000)).toBe(true)
  setClock('2025-03-09T20:01:01Z')
  expect(await isLoadedAfter('Tide', 1000)).toBe(false)
  // Ends the requests that are still hanging, whose timeout is 20 seconds, while the fake timers
  // can still do so.
  vi.advanceTimersByTime(20_000)
  vi.useRealTimers()

  Object.assign(catalogue, { silent: false, works: { harbour: [harbour] } })
  // These lookups have priority but aren't marked as awaited, so their timeouts record no outage
  // and this search is sent.
  expect((await search('harbour')).results).toHaveLength(1)
})

it('loads all other details of a book if covers are switched off', async () => {
  // `fetchPicture` then returns null, which isn't an error, so the work isn't scheduled for
  // another attempt and keeps its other details.
  server.config.catalogueCoversUrl = ''
  catalogue.works = { 'The Quiet Harbour': [harbour] }
  catalogue.otherResponses = { '/works/OL1W.json': { description: 'A harbour, and who sleeps there.' } }
  const id = await addWork(server.db, 'The Quiet Harbour')
  await ada.get(`/books/${id}`)
  await waitForBackgroundWork()
  expect(await ada.get<BookDetail>(`/books/${id}`)).toMatchObject({ description: 'A harbour, and who sleeps there.', coverUrl: null })
})

it('doesn’t follow a cover’s redirect to a host that isn’t configured', async () => {
  catalogue.works = { harbour: [harbour] }
  catalogue.otherResponses = { '/b/id/7-L.jpg': `${otherHost.address}/b/id/7-L.jpg` }
  const { results } = await search('harbour', '/remote')
  // The host is checked before the request, so the other fake must not be contacted at all. The
  // search still returns the book, just without a cover.
  expect([results[0]?.coverUrl, otherHost.requestedPaths]).toEqual([null, []])
})

// Each row has the subjects, their genres and their tags. General tags come first, then each
// subject in its written form: 'World War, 1939-1945' gives `war` and `world_war_1939_1945`. Some
// rows are near misses: 'Star Wars fiction' gives no `war`, and 'Authors, biography' no genre.
it.each([
  [['Fiction, romance, general', 'Vampires'], ['romance'], ['fiction_romance_general', 'vampires']],
  [['Science fiction', 'American Short stories'], ['scifi'], ['short_stories', 'science_fiction', 'american_short_stories']],
  [['Authors, biography', 'Fiction'], [], ['authors_biography', 'fiction']],
  [['Black humor', 'Star Wars fiction', 'Terminally ill'], [], ['grief', 'black_humor', 'star_wars_fiction', 'terminally_ill']],
  [['Humorous stories', 'World War, 1939-1945'], ['feelgood'], ['humour', 'war', 'humorous_stories', 'world_war_1939_1945']],
  [['Biography', 'Physics'], ['biography'], ['biography', 'physics']],
  [['Comics & graphic novels, manga', 'Young adult fiction'], ['young_adult', 'graphic_novel'], ['comics_graphic_novels_manga', 'young_adult_fiction']],
])('converts the subjects %o to genres and tags', (subjects, genres, tags) => {
  expect([genresOf(subjects), tagsOf(subjects)]).toEqual([genres, tags])
})

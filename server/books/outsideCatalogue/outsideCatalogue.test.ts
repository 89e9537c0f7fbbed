import { beforeEach, expect, it, vi } from 'vitest'
import type { Author, BookDetail, CoverChoice, SearchResponse } from '@contract/records'
import { waitForBackgroundWork } from '../../background'
import { addWork, setClock, useServer, type TestReader } from '../../testing'
import { useFakeCatalogue } from '../../testing/fakeCatalogue'
import { addWorks } from '../works'
import { genresOf, tagsOf } from './subjects'

const server = useServer()
const catalogue = useFakeCatalogue()
const otherHost = useFakeCatalogue()
let ada: TestReader

beforeEach(async () => {
  Object.assign(server.config, { catalogueUrl: catalogue.address, catalogueCoversUrl: catalogue.address })
  setClock('2025-03-10T20:00:00Z')
  ada = await server.reader('ada')
})

const harbour = {
  key: '/works/OL1W', title: 'The Quiet Harbour', author_name: ['Mara Linden'], author_key: ['OL1A'],
  first_publish_year: 2019, number_of_pages_median: 300, isbn: ['0306406152', 'no number'], language: ['eng', 'dut'],
  subject: ['Fiction, mystery & detective, general', 'Short stories', 'nyt:fiction=2020'], cover_i: 7,
}
const search = (query: string, path = '') => ada.get<SearchResponse>(`/books/search${path}?q=${query}`)

it('keeps what the outside catalogue finds, with covers of its own', async () => {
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
  expect((await search('harbour&lang=de', '/remote')).results).toEqual([])
  catalogue.works = { 9780306406157: [harbour] }
  expect((await search('9780306406157&lang=de', '/remote')).results).toHaveLength(1)
})

it('asks the outside catalogue at once for callers without a second pass', async () => {
  catalogue.works = { 9780306406157: [harbour] }
  expect((await search('9780306406157&limit=1')).results[0]?.title).toBe('The Quiet Harbour')
  expect((await search('9780000000002')).results).toEqual([])
})

it('asks only for the text at which a typist stops, and counts no other', async () => {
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

it('puts what sounds alike before what comes from outside', async () => {
  await addWork(server.db, 'Harbor Nights')
  catalogue.works = { 'harbour nights': [{ ...harbour, title: 'Harbour Nights' }] }
  const titles = async () => (await search('harbour%20nights')).results.map(book => book.title)
  catalogue.broken = true
  expect(await titles()).toEqual(['Harbor Nights'])
  setClock('2025-03-10T20:10:01Z')
  catalogue.broken = false
  expect(await titles()).toEqual(['Harbor Nights', 'Harbour Nights'])
})

it('leaves it alone for a minute after it failed a reader, unless the same text is tried again', async () => {
  catalogue.broken = true
  expect(await ada.errorCode('GET', '/books/search/remote?q=harbour')).toBe('provider_unavailable')
  Object.assign(catalogue, { broken: false, requestedPaths: [], works: { harbour: [harbour] } })
  expect(await ada.errorCode('GET', '/books/search/remote?q=tide')).toBe('provider_unavailable')
  const bob = await server.reader('bob')
  expect(await bob.errorCode('GET', '/books/search?q=harbour')).toBe('provider_unavailable')
  expect((await search('tide&defer=true')).pending).toBe(true)
  expect(catalogue.requestedPaths).toEqual([])
  expect((await search('tide', '/remote')).results).toEqual([])
  expect(catalogue.requestedPaths).toEqual(['/search.json'])
  expect((await bob.get<SearchResponse>('/books/search/remote?q=harbour')).results).toHaveLength(1)

  setClock('2025-03-10T20:01:01Z')
  expect((await search('harbour', '/remote')).results).toHaveLength(1)
})

it('waits when it has had too many calls, and tells nobody that it is away', async () => {
  Object.assign(catalogue, { errorStatuses: [429, 429], works: { harbour: [harbour] } })
  expect((await search('harbour', '/remote')).results).toHaveLength(1)
})

it('answers readers before what is looked for in the background', async () => {
  server.config.cataloguePauseMs = 400
  for (const title of ['Ebb', 'Ebbing', 'Ebb and Flood']) await addWork(server.db, title)
  await search('ebb&defer=true')
  await search('ebb%20and%20flood&defer=true')
  catalogue.works = { 9780306406157: [harbour] }
  expect((await search('9780306406157')).results).toHaveLength(1)
  expect(catalogue.requestedPaths.filter(path => path === '/search.json').length).toBeLessThan(4)
  await waitForBackgroundWork()
  server.config.cataloguePauseMs = 0
})

it('tries later for a cover that could not be fetched', async () => {
  catalogue.works = { Tide: [{ ...harbour, title: 'Tide' }] }
  await addWork(server.db, 'Tide')
  const coverUrl = async () => {
    await search('tide&defer=true')
    await waitForBackgroundWork()
    return (await search('tide&defer=true')).results[0]?.coverUrl
  }
  catalogue.errorStatuses = [0, 503]
  expect([await coverUrl(), catalogue.requestedPaths]).toEqual([null, ['/search.json', '/b/id/7-L.jpg']])
  expect([await coverUrl(), catalogue.requestedPaths.length]).toEqual([null, 2])
  setClock('2025-03-10T21:00:01Z')
  expect(await coverUrl()).toMatch(/^\/api\/covers\//)
})

it('keeps the titles of its editions, and answers a scan with the one on the cover', async () => {
  const germanEdition = { docs: [{ title: 'Der stille Hafen (German Edition)', language: ['ger'] }] }
  const work = { ...harbour, isbn: ['9783161484100', '9780306406157'] }
  catalogue.works = { harbour: [work], 9783161484100: [{ ...work, editions: germanEdition }], 9780306406157: [work] }
  // The number is known by then, but not what stands on that edition: it is asked for once.
  await search('harbour', '/remote')
  for (let scans = 0; scans < 2; scans++) {
    expect((await search('9783161484100&limit=1')).results).toMatchObject([{ title: 'Der stille Hafen' }])
    expect((await search('9780306406157&limit=1')).results).toMatchObject([{ title: 'The Quiet Harbour' }])
  }
  expect(catalogue.requestedPaths.filter(path => path === '/search.json')).toHaveLength(3)
  expect((await search('quiet%20harbour')).results).toMatchObject([{ title: 'The Quiet Harbour' }])
})

it('answers whoever speaks of a series with the titles of their own language', async () => {
  const volumes = [{ en: 'Ebb', de: 'Ebbe über Narland' }, { en: 'Flood', de: 'Flut über Narland' }]
  await server.db.transaction(tx => addWorks(tx, volumes.map(titles =>
    ({ title: titles.en, titles, authors: [{ name: 'Mara Linden' }] }))))
  catalogue.works = { 'those of narland': volumes.map(({ en }, at) => ({ ...harbour, key: `/works/OL${at}W`, title: en })) }
  expect((await search('those%20of%20narland', '/remote')).results.map(book => book.title)).toEqual(['Ebb', 'Flood'])
})

it('knows better whose number it is than a reader who has typed it', async () => {
  const localDate = '2025-03-10'
  const knitting = { title: 'Knitting', author: 'Jo Berg', isbn: '9780306406157', status: 'read', localDate }
  await ada.post('/books/manual', knitting)
  const scan = async () => (await search('9780306406157&limit=1')).results.map(book => book.title)
  expect(await scan()).toEqual(['Knitting'])
  catalogue.works = { 9780306406157: [harbour] }
  expect(await scan()).toEqual(['The Quiet Harbour'])
  await waitForBackgroundWork()
  catalogue.requestedPaths = []
  expect([await scan(), catalogue.requestedPaths]).toEqual([['The Quiet Harbour'], []])
  expect((await search('knitting&defer=true')).results).toMatchObject([{ isbn: null, myStatus: 'read' }])
})

it('is never asked when it is switched off', async () => {
  server.config.catalogueUrl = ''
  expect(await search('harbour')).toEqual({ results: [], suggestion: null, pending: false })
  expect(await search('harbour', '/remote')).toEqual({ results: [], suggestion: null, pending: false })
  expect(catalogue.requestedPaths).toEqual([])
})

it('looks once for the cover of a book that is shown without one', async () => {
  catalogue.works = { Tide: [{ ...harbour, title: 'Tide' }] }
  const tideId = await addWork(server.db, 'Tide')
  await addWork(server.db, 'Tidemark')
  for (let searches = 0; searches < 3; searches++) {
    await search('tide&defer=true')
    await waitForBackgroundWork()
  }
  expect(catalogue.requestedPaths.filter(path => path === '/search.json')).toHaveLength(2)
  const { results } = await search('tide&defer=true')
  expect(results.map(book => [book.title, book.coverUrl !== null])).toEqual([['Tide', true], ['Tidemark', false]])
  expect(results[0]).toMatchObject({ id: tideId, pages: 300, isbn: '9780306406157' })
})

it('takes no cover, number or title from another book', async () => {
  const otherBooks = [{ ...harbour, title: 'Tide and Harbour' }, { ...harbour, title: 'Tide', author_name: ['Eva Storm'] }]
  catalogue.works = { Tide: otherBooks }
  const tideId = await addWork(server.db, 'Tide')
  await search('tide&defer=true')
  await waitForBackgroundWork()
  expect(await ada.get<BookDetail>(`/books/${tideId}`)).toMatchObject({ coverUrl: null, isbn: null, pages: null })

  catalogue.works = { Ebb: [...otherBooks, { ...harbour, title: 'Ebb', author_name: ['Linden, Mara'] }] }
  const ebbId = await addWork(server.db, 'Ebb')
  await search('ebb&defer=true')
  await waitForBackgroundWork()
  expect(await ada.get<BookDetail>(`/books/${ebbId}`)).toMatchObject({ isbn: '9780306406157', pages: 300 })
})

it('learns description, editions and the author’s life when a book’s page is first opened', async () => {
  catalogue.works = { 'The Quiet Harbour': [harbour] }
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

it('knows the other covers of a book whose page has not been opened, or only just', async () => {
  const editionsWithCovers = async (title: string, isbn: string, isPageOpened: boolean) => {
    catalogue.works[title] = [{ ...harbour, key: `/works/${title}`, title, isbn: [isbn] }]
    catalogue.otherResponses[`/works/${title}/editions.json`] = { entries: [{ key: `/books/${title}`, isbn_13: [isbn], covers: [8] }] }
    const id = await addWork(server.db, title)
    if (isPageOpened) await ada.get(`/books/${id}`)
    return (await ada.get<CoverChoice>(`/books/${id}/covers`)).editions
  }
  expect(await editionsWithCovers('Ebb', '9780000000002', false)).toHaveLength(1)
  expect(await editionsWithCovers('Flood', '9780000000019', true)).toHaveLength(1)
})

it('keeps only the first reader waiting for covers while it answers none, and counts as there', async () => {
  setClock('2025-03-09T20:00:00Z')
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  catalogue.silent = true
  const isLoadedAfter = async (title: string, waitMs: number) => {
    const id = await addWork(server.db, title)
    catalogue.requestedPaths = []
    let isLoaded = false
    const request = ada.get(`/books/${id}/covers`).then(() => { isLoaded = true })
    await expect.poll(() => catalogue.requestedPaths, { interval: 0 }).toHaveLength(1)
    vi.advanceTimersByTime(waitMs)
    for (let calls = 0; calls < 5; calls++) await ada.get('/library')
    const wasLoaded = isLoaded
    vi.advanceTimersByTime(10_000)
    await request
    return wasLoaded
  }
  expect(await isLoadedAfter('Ebb', 9000)).toBe(false)
  expect(await isLoadedAfter('Flood', 1000)).toBe(true)
  setClock('2025-03-09T20:01:01Z')
  expect(await isLoadedAfter('Tide', 1000)).toBe(false)
  vi.advanceTimersByTime(20_000)
  vi.useRealTimers()

  Object.assign(catalogue, { silent: false, works: { harbour: [harbour] } })
  expect((await search('harbour')).results).toHaveLength(1)
})

it('learns all the rest where covers are switched off', async () => {
  server.config.catalogueCoversUrl = ''
  catalogue.works = { 'The Quiet Harbour': [harbour] }
  catalogue.otherResponses = { '/works/OL1W.json': { description: 'A harbour, and who sleeps there.' } }
  const id = await addWork(server.db, 'The Quiet Harbour')
  await ada.get(`/books/${id}`)
  await waitForBackgroundWork()
  expect(await ada.get<BookDetail>(`/books/${id}`)).toMatchObject({ description: 'A harbour, and who sleeps there.', coverUrl: null })
})

it('follows covers to no host but the configured ones', async () => {
  catalogue.works = { harbour: [harbour] }
  catalogue.otherResponses = { '/b/id/7-L.jpg': `${otherHost.address}/b/id/7-L.jpg` }
  const { results } = await search('harbour', '/remote')
  expect([results[0]?.coverUrl, otherHost.requestedPaths]).toEqual([null, []])
})

it.each([
  [['Fiction, romance, general', 'Vampires'], ['romance'], ['fiction_romance_general', 'vampires']],
  [['Science fiction', 'American Short stories'], ['scifi'], ['short_stories', 'science_fiction', 'american_short_stories']],
  [['Authors, biography', 'Fiction'], [], ['authors_biography', 'fiction']],
  [['Black humor', 'Star Wars fiction', 'Terminally ill'], [], ['grief', 'black_humor', 'star_wars_fiction', 'terminally_ill']],
  [['Humorous stories', 'World War, 1939-1945'], ['feelgood'], ['humour', 'war', 'humorous_stories', 'world_war_1939_1945']],
  [['Biography', 'Physics'], ['biography'], ['biography', 'physics']],
  [['Comics & graphic novels, manga', 'Young adult fiction'], ['young_adult', 'graphic_novel'], ['comics_graphic_novels_manga', 'young_adult_fiction']],
])('makes genres and tags of %o', (subjects, genres, tags) => {
  expect([genresOf(subjects), tagsOf(subjects)]).toEqual([genres, tags])
})

/*
 * Checks what Discover suggests, why it does so, and how quick ratings and bestseller lists
 * behave, by sending requests as test readers. The tests put works, books and reviews straight
 * into the database, then compare the answers of the routes with what those rows should lead to.
 * Ada, who is created anew before each test, is the reader whose pages are mostly loaded; the
 * others supply friendships, similar tastes and TBR additions. Time stands still unless a test
 * moves the clock, which it must do before it adds whatever should count as later. Titles are
 * sorted before a comparison where their order isn't being tested.
 */
import { beforeEach, describe, expect, it, test } from 'vitest'
import type { Genre } from '@contract/keys'
import type { BestsellerLists, DiscoverPage, DiscoverTip, DiscoverWhy, Reason, UserBook } from '@contract/records'
import { pictures, reviews, works } from '../db/schema'
import { addBook, addWork, befriend, setClock, useServer, type TestReader } from '../testing'
import { rankBestsellers } from './bestsellers'

const server = useServer()
let ada: TestReader

beforeEach(async () => {
  // The other dates depend on this one. For example, additions to a TBR shelf on 1 March are
  // recent enough to count for bestsellers, and 12 March is exactly seven days later.
  setClock('2025-03-05T12:00:00Z')
  // With crime as her one favourite, a crime work can be suggested for its genre even while she
  // has no books. Poetry serves as the genre without such a reason.
  ada = await server.reader('ada', { settings: { favouriteGenres: ['crime'] } })
})

/**
 * Each work gets an author of its own unless a test passes the same name twice, so that the limit
 * per author doesn't interfere by accident. What is in the last parameter comes last and can
 * replace the authors, which tests with real author names rely on.
 */
const addTestWork = (title: string, genres: Genre[], author = title, more = {}) =>
  addWork(server.db, title, { genres, authors: [`Author of ${author}`], ...more })

/**
 * The query is appended to existing parameters, so it has to begin with an ampersand.
 */
const loadPage = (query = '') => ada.get<DiscoverPage>(`/discover?season=winter&lang=en${query}`)
const titles = (tips: DiscoverTip[]) => tips.map(tip => tip.book.title)
/**
 * The third value is whichever detail the reason has: the title of a work, else a rating, else the
 * genres. A tip without a reason yields undefined for both kind and detail.
 */
const titlesAndReasons = (tips: DiscoverTip[]) => tips.map(({ book, reason }) =>
  [book.title, reason?.kind, reason?.work?.title ?? reason?.rating ?? reason?.genres?.join()])

/** The reason that the card should show to match the why sheet. */
function reasonShownInSheet({ resembles, readersLikeYou, genres }: DiscoverWhy): Reason {
  // The order of these checks is the order of precedence. A similar book of the reader's own
  // outranks the rating of similar readers, which outranks shared genres, and the season is what
  // remains if a sheet has none of them.
  if (resembles) {
    return { kind: resembles.status === 'tbr' ? 'like_tbr' : 'because_read', work: { title: resembles.work.title } }
  }
  if (readersLikeYou) return { kind: 'readers_like_you', rating: readersLikeYou.rating }
  return genres.length ? { kind: 'genre', genres } : { kind: 'season' }
}

describe('the Discover page', () => {
  it('suggests works by the reader’s taste, with two per author at the top and no dismissed work', async () => {
    await addBook(server.db, ada, { workId: await addTestWork('Own', ['crime', 'historical'], 'H'), rating: 5 })
    // These share nothing with “Own” but the author, so their reason shows that the same author is
    // enough for a resemblance. There are three, one more than the top may hold.
    for (const title of ['H1', 'H2', 'H3']) await addTestWork(title, ['poetry'], 'H')
    await addTestWork('Alike', ['crime', 'historical'])
    // It matches her taste as well as “Alike” does, but exists only in Polish while the page is
    // requested in English, so it is expected at the very end.
    await addTestWork('Foreign', ['crime', 'historical'], 'F', { languages: ['pl'] })
    await addTestWork('Crime', ['crime'])
    await addTestWork('Poems', ['poetry'])
    const turnedDown = await addTestWork('Not for me', ['crime'])
    await ada.post('/discover/dismiss', { workId: turnedDown, kind: 'not_for_me' })

    const page = await loadPage()
    // Which two of the three works by H are chosen doesn't matter, so the digit is removed from
    // their titles.
    expect(titlesAndReasons(page.forYou).map(([title, ...reason]) => [title?.toString().replace(/\d/, ''), ...reason])).toEqual([
      ['Alike', 'because_read', 'Own'], ['Crime', 'because_read', 'Own'],
      ['H', 'because_read', 'Own'], ['H', 'because_read', 'Own'], ['Poems', undefined, undefined],
      ['Foreign', 'because_read', 'Own'],
    ])
    // The limit of two per author doesn't apply to this list, which has to contain all three works
    // by H.
    expect(titles(page.fromShelf)).toEqual(expect.arrayContaining(['H1', 'H2', 'H3', 'Alike', 'Foreign']))
    expect(page).toMatchObject({ newReader: true, genres: ['crime'], similar: null, hasFriends: false, tbrCount: 0 })
    expect(await loadPage()).toEqual(page)
  })

  it('shows the same reason on a tip as on its “why” sheet, and suggests only works that are new to the reader', async () => {
    const genres = ['crime', 'historical', 'poetry', 'scifi', 'horror', 'romance'] as const
    const ids: string[] = []
    // Spreads the works over genres and authors without chance, so that a failure can be repeated.
    // Work 8 gets genres 2 and 1, poetry and historical. Work 9 gets scifi alone, since 9 is
    // divisible by 3. With 25 authors, works 0, 25, 50 and 75 share one.
    for (let number = 0; number < 90; number++) {
      const first = number % genres.length
      const second = Math.floor(number / genres.length) % genres.length
      const workGenres = genres.filter((_, index) => index === first || (number % 3 && index === second))
      ids.push(await addTestWork(`Work ${number}`, workGenres, `Author ${number % 25}`))
    }
    const statuses = ['read', 'tbr', 'dnf', 'paused', 'reading'] as const
    // The first twelve become her own books in every status, and each third one has no rating. For
    // example, the book at index 4 is being read and has 5 stars, while the one at index 3 is
    // paused and unrated.
    for (const [index, workId] of ids.slice(0, 12).entries()) {
      await addBook(server.db, ada, { workId, status: statuses[index % 5], rating: index % 3 ? 1 + index % 5 : null })
    }
    // The next eight are known to her without being in her library. Those at odd indexes get 2, 4,
    // 1 and 3 stars, and the even ones alternate between the two kinds of dismissal.
    for (const [index, workId] of ids.slice(12, 20).entries()) {
      if (index % 2) await ada.post('/discover/rate', { workId, rating: 1 + index % 5 })
      else await ada.post('/discover/dismiss', { workId, kind: index % 4 ? 'not_for_me' : 'less_like_this' })
    }
    const bo = await server.reader('bo')
    // Bo shares all twelve of Ada's books and likes twenty more that she doesn't know, which
    // leaves fifty works that neither of them has touched.
    const likedByBo = [...ids.slice(0, 12), ...ids.slice(20, 40)]
    for (const workId of likedByBo) await addBook(server.db, bo, { workId, rating: 4.5 })

    const knownIds = ids.slice(0, 20)
    const page = await loadPage()
    const tips = [...page.forYou, ...page.fromShelf]
    // Without enough tips, the comparisons below would pass without checking anything.
    expect(tips.length).toBeGreaterThan(20)
    expect([...tips, ...page.season.tips].filter(({ book }) => knownIds.includes(book.id))).toEqual([])
    expect(page.rate.filter(({ id }) => knownIds.includes(id))).toEqual([])
    for (const { book, reason } of tips) {
      const sheet = await ada.get<DiscoverWhy>(`/discover/why/${book.id}`)
      expect(reason, book.title).toEqual(reasonShownInSheet(sheet))
    }
    expect(await loadPage()).toEqual(page)
  })

  it('suggests the first volume of a series, but no later one and no box set', async () => {
    // Curated series are looked up by title and author together, so the real name has to replace
    // the default one.
    const addHerbert = (title: string) => addTestWork(title, ['crime'], '', { authors: ['Frank Herbert'], tags: ['desert'] })
    for (const title of ['Children of Dune', 'Dune Messiah', 'The Dosadi Experiment', 'Dune: Books 1-3', 'Dune: Gesamtausgabe']) {
      await addHerbert(title)
    }
    const first = await addHerbert('Dune')
    const tags = ['inspector_wu_fictitious_character', 'sea']
    // These two share a tag that names a character, and the one from 1910 is expected while the
    // one from 1920 is held back. The later one is added first, so the order of insertion can't be
    // what decides.
    await addTestWork('Second case', ['crime'], 'A', { firstPublished: 1920, tags })
    await addTestWork('First case', ['crime'], 'A', { firstPublished: 1910, tags })
    const tipTitles = async () => titles((await loadPage()).forYou).sort()
    expect(await tipTitles()).toEqual(['Dune', 'First case', 'The Dosadi Experiment'])
    const { id } = await ada.post<UserBook>('/library', { bookId: first, status: 'tbr', localDate: '2025-03-05' })
    expect(await tipTitles(), 'the second volume has to wait until the first one is begun').toEqual(['First case', 'The Dosadi Experiment'])
    // Starting the first volume releases the second, but “Children of Dune” still has to wait.
    await ada.send('PATCH', `/library/${id}`, { status: 'reading', localDate: '2025-03-05' })
    expect(await tipTitles()).toEqual(['Dune Messiah', 'First case', 'The Dosadi Experiment'])
  })

  it('lists works last if the reader can’t read their text or title', async () => {
    // Its text is available in English but its title is not, and the next work is the reverse.
    // Either gap moves a work to the end, whereas a work without any language information counts
    // as readable.
    await addTestWork('Sans titre', ['crime'], 'A', { titles: { fr: 'Sans titre' }, languages: ['en', 'fr', 'de', 'nl', 'es', 'pt'] })
    await addTestWork('In Polish only', ['crime'], 'B', { titles: { en: 'In Polish only' }, languages: ['pl'] })
    await addTestWork('Of unknown languages', ['crime'], 'C')
    await addTestWork('Known', ['crime'], 'D', { titles: { en: 'Known' }, languages: ['en'] })
    const { forYou } = await loadPage()
    expect(titles(forYou).slice(0, 2)).toEqual(['Known', 'Of unknown languages'])
    // Unreadable works are moved down, not left out.
    expect(forYou).toHaveLength(4)
  })

  it('filters works by the moods that readers named, or by genre if nobody named one', async () => {
    await addTestWork('By genre', ['thriller'])
    const funny = await addTestWork('Named otherwise', ['thriller'])
    const dark = await addTestWork('Named so', ['poetry'])
    const bo = await server.reader('bo')
    // A named mood overrules the genre in both directions: the thriller that Bo calls funny drops
    // out, and the poetry that he calls dark comes in.
    for (const [workId, moods] of [[funny, ['funny']], [dark, ['dark']]] as const) {
      const userBookId = await addBook(server.db, bo, { workId })
      await server.db.insert(reviews).values({ userBookId, text: '', spoiler: false, visibility: 'friends', moods: [...moods] })
    }
    expect(titles((await loadPage('&mood=tense')).forYou).sort()).toEqual(['By genre', 'Named so'])
  })

  it('shows a new reader works with covers, famous works and several genres', async () => {
    const newcomer = await server.reader('newcomer')
    const genres = ['romance', 'poetry', 'horror', 'scifi'] as const
    for (const genre of genres) {
      for (let number = 0; number < 70; number++) await addTestWork(`${genre} ${number}`, [genre])
    }
    const [picture] = await server.db.insert(pictures).values({ file: 'x.jpg', kind: 'cover' }).returning()
    await addTestWork('With a cover', ['scifi'], 'C', { coverId: picture?.id })
    // Fame is looked up by title and author too, so this needs the real author.
    await addTestWork('Matilda', ['scifi'], '', { authors: ['Roald Dahl'] })
    const { forYou } = await newcomer.get<DiscoverPage>('/discover?season=winter&lang=en')
    expect(titles(forYou).slice(0, 2), 'a work with a cover, then a famous one').toEqual(['With a cover', 'Matilda'])
    expect(forYou.filter(({ reason }) => reason), 'no reasons for a reader without a known taste').toEqual([])
    // The first word of the remaining titles is their genre, so this counts the genres among them.
    expect(new Set(titles(forYou).slice(2).map(title => title.split(' ')[0])).size).toBeGreaterThan(1)
  })

  it('suggests works of preferred genres for the season, beginning with those that mention it', async () => {
    // The first three works mention the season in different places: the title, the description and
    // the tags. “Harvest” mentions none and has a cover, which must not lift it above them.
    await addTestWork('A winter murder', ['crime'])
    await addTestWork('Snowed in', ['crime'], 'S', { description: 'A long winter in the north.' })
    await addTestWork('Presents', ['crime'], 'P', { tags: ['christmas'] })
    const [picture] = await server.db.insert(pictures).values({ file: 'x.jpg', kind: 'cover' }).returning()
    await addTestWork('Harvest', ['crime'], 'H', { coverId: picture?.id })
    await addTestWork('Winter poems', ['poetry'])
    await addTestWork('Holidays', ['crime'], 'B', { tags: ['summer', 'beach'] })
    const { season } = await loadPage()
    expect(titles(season.tips).slice(0, 3).sort()).toEqual(['A winter murder', 'Presents', 'Snowed in'])
    expect(titles(season.tips).slice(3)).toEqual(['Harvest'])
    await ada.send('PATCH', '/me/settings', { favouriteGenres: [] })
    await addBook(server.db, ada, { workId: await addTestWork('Own', ['poetry']) })
    expect(titles((await loadPage()).season.tips), 'without favourites, the genres of her books count').toEqual(['Winter poems'])
  })

  it('finds a work that mentions the season among many whose series does', async () => {
    await server.db.insert(works).values(Array.from({ length: 40 }, (_, index) => ({
      title: `Volume ${index}`, series: ['Christmas at Holly Lane'], genres: ['crime' as const], languages: ['en', 'nl'],
    })))
    // This is the highest possible version 4 UUID. A search that took a limited number of matches
    // by id would reach this work last, after the forty volumes.
    const lastId = 'ffffffff-ffff-4fff-bfff-ffffffffffff'
    await addTestWork('A winter murder', ['crime'], 'W', { id: lastId, languages: ['en'] })
    expect(titles((await loadPage()).season.tips)[0]).toBe('A winter murder')
  })
})

test('tips reflect a changed work after ten minutes', async () => {
  await addTestWork('Mended', ['poetry'])
  // The page has to be loaded before the change, so that there is an earlier result which could
  // wrongly persist.
  expect(titlesAndReasons((await loadPage()).forYou)).toEqual([['Mended', undefined, undefined]])
  await server.db.update(works).set({ genres: ['crime'] })
  setClock('2025-03-05T12:10:00Z')
  expect(titlesAndReasons((await loadPage()).forYou)).toEqual([['Mended', 'genre', 'crime']])
})

test('tips include what friends and similar readers like, except hidden books', async () => {
  const shared: string[] = []
  for (let number = 0; number < 5; number++) shared.push(await addTestWork(`Shared ${number}`, ['poetry']))
  const [loved, hidden] = [await addTestWork('Loved', ['scifi']), await addTestWork('Hidden', ['scifi'])]
  const piled = await addTestWork('Piled', ['horror'], 'P', { titles: { fr: 'Piled' }, languages: ['en', 'fr'] })
  await addTestWork('Dune', ['scifi'], '', { authors: ['Frank Herbert'] })
  const second = await addTestWork('Dune Messiah', ['scifi'], '', { authors: ['Frank Herbert'] })
  for (const workId of shared) await addBook(server.db, ada, { workId })
  for (const name of ['bo', 'cy', 'di']) {
    const reader = await server.reader(name)
    for (const workId of shared) await addBook(server.db, reader, { workId })
    // The average is (5 + 4 + 4) / 3, which is shown as 4.3.
    await addBook(server.db, reader, { workId: loved, rating: name === 'bo' ? 5 : 4 })
    await addBook(server.db, reader, { workId: hidden, rating: 5, private: true })
    await addBook(server.db, reader, { workId: second, rating: 5 })
    if (name === 'bo') {
      await befriend(server.db, ada, reader)
      for (const status of ['read', 'dnf'] as const) {
        const userBookId = await addBook(server.db, reader, { workId: await addTestWork(`Kept ${status}`, ['scifi']), status, rating: 5 })
        // The private review hides the rating, so the finished book appears as merely read, and
        // the abandoned one doesn't appear at all.
        await server.db.insert(reviews).values({ userBookId, text: '', spoiler: false, visibility: 'private' })
      }
      // A minute later, so that the addition to the TBR shelf is Bo's latest activity and leads
      // the friends' tips.
      setClock('2025-03-05T12:01:00Z')
      await addBook(server.db, reader, { workId: piled, status: 'tbr' })
    }
  }
  const page = await loadPage()
  expect(page.similar?.readers).toBe(3)
  expect(titlesAndReasons(page.similar?.tips ?? [])).toEqual([['Loved', 'readers_like_you', 4.3]])
  const [latest, ...others] = page.friends
    .map(({ book, friends }) => [book.title, friends[0]?.user.username, friends[0]?.kind])
  expect(latest).toEqual(['Piled', 'bo', 'wants'])
  expect(others.sort(), 'friends’ tips include second volumes').toEqual([
    ['Dune Messiah', 'bo', 'rated'], ['Kept read', 'bo', 'read'], ['Loved', 'bo', 'rated'],
  ])
  // The two ratings differ on purpose: 5 is Bo's own, and 4.3 is the average of all three similar
  // readers. Ada's genres are crime and poetry, so a scifi work shares none.
  expect(await ada.get<DiscoverWhy>(`/discover/why/${loved}`)).toMatchObject({
    genres: [], resembles: null, friends: [{ kind: 'rated', rating: 5 }], readersLikeYou: { rating: 4.3, readers: 3 },
  })
})

// Each row has the second reading, the shelf levels and the entry expected. A paused or hidden
// reread falls back to the first reading and its 4 stars. If that one is hidden as well, nothing
// is shown.
test.each([
  ['paused', { status: 'paused' }, {}, 'rated', 4],
  ['given up on a private shelf', { status: 'dnf' }, { dnfLevel: 'private' }, 'rated', 4],
  ['in progress', { status: 'reading' }, {}, 'reading', null],
  ['finished with another rating', { rating: 2 }, {}, 'rated', 2],
  ['paused while the first reading is on a private shelf', { status: 'paused' }, { readLevel: 'private' }, undefined, undefined],
] as const)('shows what a friend did last with a finished book whose reread is %s', async (_, second, levels, kind, rating) => {
  const bo = await server.reader('bo', { settings: { shelvesVisibility: 'friends', ...levels } })
  await befriend(server.db, ada, bo)
  const workId = await addTestWork('Loved', ['scifi'])
  await addBook(server.db, bo, { workId, rating: 4 })
  setClock('2025-03-05T12:01:00Z')
  await addBook(server.db, bo, { workId, rereadIndex: 1, ...second })
  const expectedEntries = kind ? [{ kind, rating }] : []
  // Matching an array also compares its length, so an empty expectation demands that there are no
  // entries.
  expect((await loadPage()).friends.flatMap(({ friends }) => friends)).toMatchObject(expectedEntries)
  expect((await ada.get<DiscoverWhy>(`/discover/why/${workId}`)).friends).toMatchObject(expectedEntries)
})

test('the “why” sheet names the reader’s most similar book and what both have in common', async () => {
  // Each rival of “Own” is better in one respect: this one shares two genres with the tip, and
  // “Unlike” has a higher rating. The common author has to outweigh both.
  await addBook(server.db, ada, { workId: await addTestWork('Worse', ['poetry', 'scifi', 'crime']), rating: 3 })
  await addBook(server.db, ada, { workId: await addTestWork('Own', ['crime', 'historical'], 'H'), rating: 4.5 })
  await addBook(server.db, ada, { workId: await addTestWork('Unlike', ['crime', 'historical']), rating: 5 })
  const tip = await addTestWork('Tip', ['crime', 'poetry'], 'H')
  // The tip is among her own books too, and must not be named as resembling itself.
  await addBook(server.db, ada, { workId: tip, rating: 5 })
  expect(await ada.get<DiscoverWhy>(`/discover/why/${tip}`)).toMatchObject({
    genres: ['crime'],
    resembles: { work: { title: 'Own' }, myRating: 4.5, status: 'read', sameAuthor: true, sharedGenres: ['crime'] },
    friends: [], readersLikeYou: null,
  })
})

test('a quick rating is copied to a finished book without a rating, but doesn’t add a book to the library', async () => {
  const [read, rated, unknown] = [await addTestWork('Read', []), await addTestWork('Rated', []), await addTestWork('Unknown', [])]
  await addBook(server.db, ada, { workId: read })
  await addBook(server.db, ada, { workId: rated, rating: 2 })
  for (const workId of [read, rated, unknown]) await ada.post('/discover/rate', { workId, rating: 4 })
  const books = await ada.get<{ book: { title: string }, rating: number }[]>('/library')
  expect(Object.fromEntries(books.map(({ book, rating }) => [book.title, rating]))).toEqual({ Read: 4, Rated: 2 })
  expect((await loadPage()).rate).toEqual([])
  const added = await ada.post<UserBook>('/library', { bookId: unknown, status: 'read', localDate: '2025-03-05' })
  expect(added.rating, 'a book that is added later takes over the quick rating').toBe(4)
  expect(await ada.errorCode('POST', '/discover/rate', { workId: read, rating: 6 })).toBe('invalid_body')
})

test('bestsellers are the works that most readers added to their TBR shelf, with new entries marked', async () => {
  const books = await Promise.all(['A', 'B', 'C', 'D', 'E'].map(title =>
    addTestWork(title, ['crime'], title, { titles: title === 'A' ? { fr: title } : {}, languages: ['en', 'fr'] })))
  const readers = [await server.reader('bo'), await server.reader('cy')]
  const addToTbr = (reader: TestReader, workId: string, tbrOn: string) =>
    addBook(server.db, reader, { workId, status: 'tbr', tbrOn })
  // Four works are the fewest that make a list. The fallback to Ada merely satisfies the type
  // checker.
  for (const workId of books.slice(0, 4)) await addToTbr(readers[0] ?? ada, workId, '2025-03-01')
  await addToTbr(readers[1] ?? ada, books[2] ?? '', '2025-03-01')
  await rankBestsellers(server.services)
  const loadLists = () => ada.get<BestsellerLists>('/discover/bestsellers?lang=en')
  const [general] = (await loadLists()).lists
  // “C” leads with two readers. “A” has no English title, so it comes last, and ranks are numbered
  // after that sorting. Nothing is new, since there were no lists seven days earlier.
  expect(general).toMatchObject({ genre: null, books: [{ rank: 1, new: false, genre: 'crime', book: { title: 'C' } }, {}, {}, { book: { title: 'A' } }] })
  const poet = await server.reader('poet')
  await addBook(server.db, poet, { workId: await addTestWork('Poems', ['poetry']) })
  expect((await poet.get<BestsellerLists>('/discover/bestsellers?lang=en')).lists, 'the general list, as there is none for her genre').toEqual([general])

  // Lists are compared with those of seven days before, here 5 March, which are just recent enough
  // to be kept.
  setClock('2025-03-12T00:10:00Z')
  for (const reader of readers) await addToTbr(reader, books[4] ?? '', '2025-03-11')
  // This gives Ada's shelf a crime book, so she now gets the crime list instead of the general
  // one.
  await addBook(server.db, ada, { workId: books[4], status: 'reading' })
  await rankBestsellers(server.services)
  // The second run finds that the day is already ranked and must leave the lists as they are.
  await rankBestsellers(server.services)
  const laterLists = await loadLists()
  expect(laterLists).toMatchObject({ updatedOn: '2025-03-12', lists: [{ genre: 'crime' }] })
  // “C” and “E” both have two readers, and the tie is decided by their ids, so the first two are
  // sorted before the comparison.
  expect(laterLists.lists[0]?.books.map(tip => [tip.book.title, tip.new, tip.myStatus]).slice(0, 2).sort())
    .toEqual([['C', false, null], ['E', true, 'reading']])
  expect((await loadPage()).bestsellers).toEqual(laterLists)
})

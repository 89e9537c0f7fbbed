/*
 * Checks what a bookcase share link reveals and when it stops working. The tests prepare ada's
 * books, shelves and privacy levels, then open the same link as a guest and as a signed-in member.
 * The levels are applied at the moment of the request, so a test can create one link and go on
 * changing shelves behind it. Covers are requested by the book's position in the guest response,
 * optionally with a version.
 */
import { eq } from 'drizzle-orm'
import { beforeEach, describe, expect, test } from 'vitest'
import type { Visibility } from '@contract/keys'
import type { CustomShelf, MemberCase, PublicCase, ShelfShareLink, ShelfTabBooks } from '@contract/records'
import { coverChoices, pictures, pictureSizes, users } from '../db/schema'
import { addBook, addWork, befriend, block, setClock, useServer, type TestReader } from '../testing'

const server = useServer()
let ada: TestReader

beforeEach(async () => {
  setClock('2025-03-10T12:00:00Z')
  ada = await server.reader('ada')
})

/**
 * Returns a path that serves both kinds of viewer: members request it as it is, and `loadAsGuest`
 * puts `/public` in front. Another call renews the link, which ends the one before.
 */
const createLink = async () => `/k/${(await ada.post<ShelfShareLink>('/share-link')).token}`
const loadAsGuest = (path: string) => server.guest.get<PublicCase>(`/public${path}`)

describe('visibility of a finished book', () => {
  // A finished book stands on the read shelf, and a shelf's own level replaces that of the
  // bookcase: in row four `everyone` wins over `friends`, so 1 book shows. Rows five and six show
  // that one restricted custom shelf is enough to hide the book.
  test.each<[Visibility, Visibility | null, Visibility | null, boolean, number]>([
    // visibility of the bookcase, of the read shelf and of a custom shelf; private book; number of visible books
    ['everyone', null, null, false, 1],
    ['friends', null, null, false, 0],
    ['everyone', 'friends', null, false, 0],
    ['friends', 'everyone', null, false, 1],
    ['everyone', null, 'friends', false, 0],
    ['everyone', null, 'private', false, 0],
    ['everyone', null, null, true, 0],
  ])('with bookcase %s, read shelf %s, custom shelf %s and private %s, a share link shows %i books', async (bookcase, readShelf, customShelf, isPrivate, visibleBooks) => {
    const book = await addBook(server.db, ada, { private: isPrivate, finishedOn: '2025-02-01' })
    // Opens the bookcase first, because a link is refused with `nothing_public` while no shelf is
    // public. The levels of the row follow once the link exists.
    await ada.patch('/me/privacy', { shelvesVisibility: 'everyone' })
    const link = await createLink()
    if (customShelf) {
      const { id } = await ada.post<CustomShelf>('/shelves', { name: 'Mine', userBookIds: [book] })
      await ada.put('/privacy/shelves', { shelf: 'custom', id, level: customShelf })
    }
    await ada.put('/privacy/shelves', { shelf: 'read', id: null, level: readShelf })
    await ada.patch('/me/privacy', { shelvesVisibility: bookcase })

    const friend = await server.reader('ben')
    await befriend(server.db, ada, friend)
    const guests = await loadAsGuest(link)
    const friends = await friend.get<MemberCase>(link)
    // The friend gets the same numbers as the guest, so a `friends` level shows nothing more
    // through a link. One book on one shelf makes all four 1; when it is hidden, its shelf
    // disappears too and they are 0.
    for (const { books, shelves, totals } of [guests, friends]) {
      expect([books.length, totals.books, totals.shelves, shelves.length]).toEqual(Array(4).fill(visibleBooks))
    }
    expect(await ada.get('/share-link/preview')).toEqual(guests)
  })
})

test('a private shelf hides all readings of its books, even after the first reading is deleted', async () => {
  await ada.patch('/me/privacy', { shelvesVisibility: 'everyone' })
  const book = await addBook(server.db, ada, { title: 'Living with grief', finishedOn: '2025-02-01' })
  const { id } = await ada.post<CustomShelf>('/shelves', { name: 'Mine', userBookIds: [book] })
  await ada.put('/privacy/shelves', { shelf: 'custom', id, level: 'private' })
  const { items } = await ada.get<ShelfTabBooks>('/shelf/books?tab=read')
  expect(items).toMatchObject([{ private: false, shareable: false }])
  const link = await createLink()
  const countVisible = async () => (await loadAsGuest(link)).books.length

  // The reread adds a second reading, while only the first was put on the private shelf. Both stay
  // hidden, and both appear once the shelf is emptied: 0, then 2.
  await ada.post(`/library/${book}/reread`)
  expect(await countVisible()).toBe(0)
  await ada.put(`/shelves/${id}/books`, { userBookIds: [] })
  expect(await countVisible()).toBe(2)
  await ada.put(`/shelves/${id}/books`, { userBookIds: [book] })
  expect(await countVisible()).toBe(0)
  // Deletes the reading that was put on the shelf. The remaining one must stay hidden until the
  // shelf itself is gone.
  await ada.delete(`/library/${book}`)
  expect(await countVisible()).toBe(0)
  await ada.delete(`/shelves/${id}`)
  expect(await countVisible()).toBe(1)
})

test('shows guests titles, months and a first name, but no exact dates and no ids except those of works', async () => {
  await server.db.update(users).set({ displayName: 'Ada Vale' }).where(eq(users.id, ada.id))
  await ada.patch('/me/privacy', { shelvesVisibility: 'everyone' })
  const old = await addBook(server.db, ada, { title: 'Old', rating: 4, finishedOn: '2024-02-11' })
  await addBook(server.db, ada, { title: 'Paused', status: 'paused', startedOn: '2025-03-01' })
  await addBook(server.db, ada, { title: 'Best', rating: 5, finishedOn: '2025-02-11', pageCount: 300 })
  await addBook(server.db, ada, { title: 'Poor', rating: 3.5, finishedOn: '2025-02-10', pageCount: 100 })
  const hidden = await ada.post<CustomShelf>('/shelves', { name: 'Hidden', userBookIds: [] })
  await ada.put('/privacy/shelves', { shelf: 'custom', id: hidden.id, level: 'private' })
  const sea = await ada.post<CustomShelf>('/shelves', { name: 'By the sea', userBookIds: [old] })

  const link = await createLink()
  const guests = await loadAsGuest(link)
  // The highlights are positions in `books`: 1 is Best with 5 stars and 3 is Old with 4, while
  // Poor with 3.5 is left out. The three shelves are read, reading (with the paused book) and By
  // the sea; empty built-in shelves and the private one don't count.
  expect(guests).toMatchObject({
    skin: 'basis', firstName: 'Ada', initial: 'A', highlights: [1, 3], totals: { books: 4, shelves: 3 },
    shelves: [
      { key: 'read', ref: null, count: 3 }, { key: 'reading', count: 1 }, { key: 'custom', ref: 's1', name: 'By the sea', count: 1 },
    ],
  })
  expect(guests.books.map(({ title, tab }) => [title, tab])).toEqual([
    ['Paused', 'reading'], ['Best', 'read'], ['Poor', 'read'], ['Old', 'read'],
  ])
  expect(guests.books[3]).toEqual({
    tab: 'read', finishedMonth: '2024-02', addedMonth: '2025-01', coverColor: null, rating: 4, shelves: ['s1'],
    bookId: expect.any(String), title: 'Old', author: 'Mara Linden', hasCover: false, coverVersion: null, coverTint: null,
  })
  // Guests may get work ids, so these are cut out before the search for the start of a UUID, the
  // surname, the quoted username or a full date. `Ada` passes because the pattern is
  // case-sensitive.
  const others = JSON.stringify(guests).replace(/"bookId":".*?"/g, '')
  expect(others).not.toMatch(/[0-9a-f]{8}-|Vale|example|"ada"|\d{4}-\d\d-\d\d/)

  const ben = await server.reader('ben')
  const members = await ben.get<MemberCase>(link)
  // A member also gets the username, page total and real shelf ids. The 400 pages are 300 of Best
  // and 100 of Poor. `myStatus` is null because it describes ben's library, not ada's.
  expect(members).toMatchObject({
    owner: { username: 'ada' }, relation: 'none', totals: { books: 4, pages: 400, shelves: 3 },
    shelves: [{}, {}, { id: sea.id, name: 'By the sea' }],
  })
  expect(members.books[3]).toMatchObject({ shelves: [sea.id], book: { title: 'Old', myStatus: null, myUserBookId: null } })
})

test('highlights each best-rated book once, with the latest finish dates first and undated books last', async () => {
  await ada.patch('/me/privacy', { shelvesVisibility: 'everyone' })
  await addBook(server.db, ada, { title: 'Added before', rating: 5, addedOn: '2025-03-01' })
  await addBook(server.db, ada, { title: 'Added last', rating: 5, startedOn: '2005-01-01', addedOn: '2025-03-02' })
  // Each of these works has a five-star reading and a reread with 4 stars, but may take only one
  // highlight. Both rereads end on the same day, so the expected order follows the dates of the
  // first readings.
  for (const day of ['2006-11-09', '2009-06-01']) {
    const workId = await addWork(server.db, day)
    await addBook(server.db, ada, { workId, rating: 5, finishedOn: day })
    await addBook(server.db, ada, { workId, rating: 4, finishedOn: '2025-03-01', rereadIndex: 1 })
  }
  const { books, highlights } = await loadAsGuest(await createLink())
  expect(highlights.map(index => books[index]?.title)).toEqual(['2009-06-01', '2006-11-09', 'Added last', 'Added before'])
})

test('a share link stops working when it is renewed or disabled, or when its owner is deleted or blocks the viewer', async () => {
  expect(await ada.errorCode('POST', '/share-link')).toBe('nothing_public')
  // One public shelf is enough for a link, even without books.
  await ada.put('/privacy/shelves', { shelf: 'tbr', id: null, level: 'everyone' })
  const first = await createLink()
  expect(first).toMatch(/^\/k\/[A-Za-z0-9]{22}$/)
  expect(await ada.get('/share-link')).toMatchObject({
    active: true, canEnable: true, firstName: 'Ada', totals: { books: 0, shelves: 0 }, shown: [{ key: 'tbr' }],
    hidden: [{ key: 'read' }, { key: 'reading' }, { key: 'dnf' }], privateBooks: 0,
  })
  const link = await createLink()
  // Tries the link as a guest, as a guest asking for a cover and as a member. The random username
  // gives each call a new member.
  const responsesTo = async (path: string) => [
    await server.guest.errorCode('GET', `/public${path}`), await server.guest.errorCode('GET', `/public${path}/cover/0`),
    await (await server.reader(`r${Math.random().toString().slice(2)}`)).errorCode('GET', path),
  ]
  const notFound = ['not_found', 'not_found', 'not_found']
  expect(await responsesTo(first)).toEqual(notFound)

  // With no public shelf left the link still opens, but on an empty bookcase.
  await ada.put('/privacy/shelves', { shelf: 'tbr', id: null, level: null })
  expect((await loadAsGuest(link)).shelves).toEqual([])
  const ben = await server.reader('ben')
  await block(server.db, ada, ben)
  expect(await ben.errorCode('GET', link)).toBe('not_found')
  expect((await loadAsGuest(link)).firstName).toBe('Ada')

  // The erasure date alone stops the link. It is cleared again so that the next refusals come from
  // disabling the link.
  await server.db.update(users).set({ erasureAt: new Date() }).where(eq(users.id, ada.id))
  expect(await responsesTo(link)).toEqual(notFound)
  await server.db.update(users).set({ erasureAt: null }).where(eq(users.id, ada.id))
  expect(await ada.delete('/share-link')).toMatchObject({ active: false, token: null })
  expect(await responsesTo(link)).toEqual(notFound)
})

test('shows guests the owner\'s cover photos, and finds covers by version after their books have moved', async () => {
  await ada.patch('/me/privacy', { shelvesVisibility: 'everyone' })
  // Stores the text itself as the image data, so that the body of a cover response tells which
  // picture was served.
  const picture = async (text: string, kind: 'cover' | 'photo', userId?: string) => {
    const [added] = await server.db.insert(pictures).values({ file: `${text}.jpg`, kind, userId }).returning()
    const id = added?.id ?? ''
    await server.db.insert(pictureSizes).values({ pictureId: id, width: 96, type: 'image/jpeg', data: Buffer.from(text) })
    return id
  }
  const photographed = await addWork(server.db, 'Photographed', { coverId: await picture('catalogue', 'cover') })
  await server.db.insert(coverChoices).values({
    userId: ada.id, workId: photographed, choice: 'photo', photoId: await picture('own photo', 'photo', ada.id),
  })
  const plain = await addWork(server.db, 'Plain', { coverId: await picture('plain', 'cover') })
  await addBook(server.db, ada, { workId: photographed, finishedOn: '2025-02-02' })
  const later = await addBook(server.db, ada, { workId: plain, finishedOn: '2025-02-01' })

  const link = await createLink()
  // Photographed was finished a day after Plain, so its address is 0 and Plain's is 1.
  const cover = async (address: string) => {
    const response = await server.guest.send('GET', `/public${link}/cover/${address}`)
    return response.ok ? response.text() : response.status
  }
  const { books } = await loadAsGuest(link)
  const version = books[1]?.coverVersion
  expect(books.map(({ hasCover }) => hasCover)).toEqual([true, true])
  expect([await cover('0?w=96'), await cover('1'), await cover('2'), await cover('x')]).toEqual(['own photo', 'plain', 404, 404])

  // The new finish date moves Plain from position 1 to 0. Its old address must still find it by
  // version, although Photographed now stands at 1. Once Plain is private, the version gives 404
  // as well.
  await ada.patch(`/library/${later}`, { finishedOn: '2025-03-01', localDate: '2025-03-10' })
  expect([await cover('0'), await cover(`1?v=${version}`)]).toEqual(['plain', 'plain'])
  await ada.put(`/library/${later}/private`, { private: true })
  expect([await cover(`1?v=${version}`), await cover('0')]).toEqual([404, 'own photo'])
})

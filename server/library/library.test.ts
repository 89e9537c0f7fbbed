/*
 * Covers the life of a book in a reader's library through the API: adding, changing, finishing,
 * reopening, logging progress, rereading and reviewing it. Books are mostly put into the database
 * directly, so that a test can start from any state, and then changed by requests. The clock
 * stands still at 20:00 UTC on the day that is sent as the reader's local date, so results with a
 * date or time are exact. In the tables of cases, an expected string is an error code and an
 * expected object lists the fields to compare.
 */
import { beforeEach, expect, test } from 'vitest'
import type { Status } from '@contract/keys'
import type { ChallengeOverview, ChangedUserBook, HomeBooks, ProgressResult, Top5List, UserBook } from '@contract/records'
import { reviews } from '../db/schema'
import { addBook, addWork, setClock, useServer, type TestReader } from '../testing'

const server = useServer()
const localDate = '2025-03-10'
let ada: TestReader

beforeEach(async () => {
  setClock('2025-03-10T20:00:00Z')
  ada = await server.reader('ada')
})

// Finishing without dates sets the finish to the local date but leaves the start unknown. A finish
// on 11 March is one day in the future. A local date of 14 March is refused because it is too far
// from the server's own date.
test.each([
  [{ status: 'tbr' }, { startedOn: null, finishedOn: null, progressPage: 0, percent: 0 }],
  [{ status: 'reading' }, { startedOn: localDate, finishedOn: null }],
  [{ status: 'read' }, { startedOn: null, finishedOn: localDate, progressPage: 300, percent: 100 }],
  [{ status: 'read', startedOn: '2025-01-02', finishedOn: '2025-01-09' }, { startedOn: '2025-01-02', finishedOn: '2025-01-09' }],
  [{ status: 'read', finishedOn: '2025-03-11' }, 'finished_in_future'],
  [{ status: 'read', startedOn: '2025-02-02', finishedOn: '2025-02-01' }, 'invalid_dates'],
  [{ status: 'reading', finishedOn: '2025-02-01' }, 'finished_needs_read'],
  [{ status: 'lost' }, 'invalid_body'],
  [{ status: 'tbr', localDate: '2025-03-14' }, 'invalid_body'],
  [{ status: 'tbr', bookId: 'ffffffff-0000-4000-8000-000000000000' }, 'not_found'],
])('adding a book with %o results in %o', async (book, expected) => {
  // The details of the case come last, so they can replace the local date and even the ID of the
  // book.
  const body = { bookId: await addWork(server.db, 'Harbour', { pages: 300 }), localDate, ...book }
  if (typeof expected === 'string') return expect(await ada.errorCode('POST', '/library', body)).toBe(expected)
  expect(await ada.post<UserBook>('/library', body)).toMatchObject({ ...expected, pageCount: 300, position: null })
  // Sends the same body again: a book can't be added twice, as further readings are started by a
  // reread.
  expect(await ada.errorCode('POST', '/library', body)).toBe('already_in_library')
})

// The reading book starts on page 50 of 200. With 100 pages that is 50%, while with 40 pages the
// position is capped at the last page. Dates sent as null stay empty instead of being filled in.
// The read book was started on 1 January 2025, so a finish on the day before is invalid. Marked as
// DNF, it has no earlier position to return to and goes back to page 0.
test.each([
  ['reading', { status: 'read' }, { finishedOn: localDate, progressPage: 200, percent: 100 }],
  ['reading', { status: 'read', startedOn: null, finishedOn: null }, { startedOn: null, finishedOn: null, percent: 100 }],
  ['reading', { status: 'paused', format: 'audio' }, { progressPage: 50, percent: 25, format: 'audio' }],
  ['reading', { pageCount: 100 }, { progressPage: 50, percent: 50 }],
  ['reading', { pageCount: 40 }, { progressPage: 40, percent: 100 }],
  ['reading', { startedOn: null, coverColor: '#a1b2c3' }, { startedOn: null, coverColor: '#A1B2C3' }],
  ['reading', { startedOn: '2025-03-11' }, 'invalid_body'],
  ['reading', { finishedOn: localDate }, 'finished_needs_read'],
  ['reading', { rating: 3.3 }, 'invalid_body'],
  ['tbr', { status: 'reading' }, { startedOn: localDate }],
  ['read', { finishedOn: '2025-02-01' }, { finishedOn: '2025-02-01', percent: 100 }],
  ['read', { finishedOn: '2024-12-31' }, 'invalid_dates'],
  ['read', { status: 'dnf' }, { finishedOn: null, progressPage: 0, percent: 0 }],
] as const)('changing a %s book by %o results in %o', async (status, change, expected) => {
  const details = {
    reading: { progressPage: 50, percent: 25, startedOn: '2025-03-01' },
    read: { progressPage: 200, percent: 100, startedOn: '2025-01-01', finishedOn: '2025-01-09' },
    tbr: {},
  }[status]
  const path = `/library/${await addBook(server.db, ada, { status, pageCount: 200, ...details })}`
  if (typeof expected === 'string') {
    expect(await ada.errorCode('PATCH', path, { localDate, ...change })).toBe(expected)
  } else {
    expect(await ada.patch<ChangedUserBook>(path, { localDate, ...change })).toMatchObject(expected)
  }
})

// The second request changes nothing, since the book is already read, so it must not announce the
// same badges again.
test('finishing a book returns new badges only the first time', async () => {
  const path = `/library/${await addBook(server.db, ada, { status: 'reading', pageCount: 600 })}`
  const finish = async () => {
    const { newBadges } = await ada.patch<ChangedUserBook>(path, { localDate, status: 'read' })
    return newBadges.map(badge => badge.key).sort()
  }
  expect(await finish()).toEqual(['book_boss', 'first_book'])
  expect(await finish()).toEqual([])
})

test('reopening a finished book restores its page and hides it from the top 5', async () => {
  // Finishing moves the book to page 200, so page 50 has to be remembered for the reopening below.
  const id = await addBook(server.db, ada, { status: 'reading', pageCount: 200, progressPage: 50, percent: 25 })
  await ada.put('/home/books', { chosen: [id] })
  await ada.patch(`/library/${id}`, { localDate, status: 'read' })
  // Finishing also takes the book off the home screen, and with no other book being read, none is
  // picked automatically.
  expect(await ada.get<HomeBooks>('/home/books')).toEqual({ automatic: null, chosen: [] })
  await ada.put('/top5/2025', { userBookIds: [id] })

  const reopened = await ada.patch<UserBook>(`/library/${id}`, { localDate, status: 'reading' })
  expect(reopened).toMatchObject({ progressPage: 50, percent: 25, finishedOn: null })
  // The list still counts as saved although its one book is hidden.
  expect(await ada.get<Top5List>('/top5/2025')).toMatchObject({ books: [], candidates: [], saved: true })
  expect((await ada.get<HomeBooks>('/home/books')).chosen, 'a reopened book isn’t chosen for the home screen again').toEqual([])
})

test('a book is hidden from its top 5 and bingo square while it isn’t finished in that year', async () => {
  const id = await addBook(server.db, ada, { finishedOn: '2025-02-01' })
  const custom = Array.from({ length: 25 }, (_, square) => `Square ${square}`)
  // Puts the book on square 7 of a custom card with 25 squares.
  await ada.post('/challenges', {
    kind: 'bingo', year: 2025, today: localDate, config: { template: 'custom', custom }, books: { 7: id },
  })
  await ada.put('/top5/2025', { userBookIds: [id] })
  // Counts the book in four places, because the export has to hide it just like the screens do.
  const countPlaces = async () => {
    const { top5, challenges } = await ada.get<{ top5: Top5List[], challenges: { chosen: object }[] }>('/me/export')
    return {
      top5: (await ada.get<Top5List>('/top5/2025')).books.length,
      card: (await ada.get<ChallengeOverview>(`/challenges?today=${localDate}`)).active[0]?.done,
      exportedTop5: top5[0]?.books.length,
      exportedCard: Object.keys(challenges[0]?.chosen ?? {}).length,
    }
  }
  const change = (body: object) => ada.patch(`/library/${id}`, { localDate, ...body })
  // Builds the two expected results: the book is in all four places, or in none.
  const [shown, hidden] = [1, 0].map(count => ({ top5: count, card: count, exportedTop5: count, exportedCard: count }))

  await change({ status: 'dnf' })
  expect(await countPlaces()).toEqual(hidden)
  // The book returns without being chosen again, so its places must be kept while it is hidden.
  await change({ status: 'read', finishedOn: '2025-02-01' })
  expect(await countPlaces()).toEqual(shown)

  // Without the explicit null, the book would be given today as its start date, and the finish in
  // 2024 below would be refused for lying before it.
  await change({ status: 'reading', startedOn: null })
  // One day before the year of the list and the card.
  await change({ status: 'read', finishedOn: '2024-12-31' })
  expect(await countPlaces()).toEqual(hidden)
  await change({ finishedOn: '2025-02-01' })
  expect(await countPlaces()).toEqual(shown)
})

// A book that already has a position was begun on some earlier, unknown day, so today would be a
// wrong start date. It stays empty, even if the book was finished in between. A book that comes
// back from the TBR list starts today, although it keeps its page.
test.each<[Status, Parameters<typeof addBook>[2], string | null]>([
  ['paused', { progressPage: 400 }, null],
  ['dnf', { percent: 40 }, null],
  ['read', { progressPage: 400 }, null],
  ['tbr', { progressPage: 400 }, localDate],
  ['paused', {}, localDate],
  ['read', {}, localDate],
])('a book without a start date, marked as %s at %o and then as reading, gets the start date %s', async (status, position, startedOn) => {
  const path = `/library/${await addBook(server.db, ada, { status: 'reading', ...position })}`
  await ada.patch(path, { localDate, status })
  expect(await ada.patch(path, { localDate, status: 'reading' })).toMatchObject({ ...position, startedOn })
})

// A page beyond the end is capped, 260 → 200, but reaching 100% doesn't finish the book. If the
// book has a page count, the page wins over a percentage: page 50 of 200 is 25%, not 42%. Without
// a page count, page 0 leaves the position to the percentage. Progress on a finished book adds its
// minutes but doesn't move it back to page 20.
test.each([
  ['a later page', { pageCount: 200 }, { page: 60, minutes: 15 }, { progressPage: 60, percent: 30, minutesTotal: 15 }],
  ['minutes without a page', { pageCount: 200, percent: 25 }, { minutes: 15 }, { progressPage: 50, percent: 25, minutesTotal: 15 }],
  ['a page beyond the end of the book', { pageCount: 200 }, { page: 260, minutes: 0 }, { progressPage: 200, percent: 100, status: 'reading' }],
  ['a percentage of a book without pages', {}, { page: 0, minutes: 5, percent: 42 }, { percent: 42 }],
  ['a page and a percentage of a book with pages', { pageCount: 200 }, { page: 50, minutes: 5, percent: 42 }, { percent: 25 }],
  ['a page of a TBR book', { pageCount: 200, status: 'tbr' as const }, { page: 10, minutes: 0 }, { status: 'reading', startedOn: localDate }],
  ['a page of a finished book', { pageCount: 200, status: 'read' as const, progressPage: 200, percent: 100 }, { page: 20, minutes: 5 }, { status: 'read', progressPage: 200, percent: 100, minutesTotal: 5 }],
])('updates the book and the day after logging %s', async (_, book, progress, expected) => {
  // Books start on page 50 unless the case says otherwise.
  const id = await addBook(server.db, ada, { status: 'reading', progressPage: 50, ...book })
  const { userBook, today } = await ada.post<ProgressResult>(`/library/${id}/progress`, { ...progress, localDate })
  expect(userBook).toMatchObject(expected)
  // The daily goal is 20 minutes here. No case logs more than 15, so the rest stays above zero.
  expect(today).toMatchObject({ minutes: progress.minutes, minutesLeft: 20 - progress.minutes })
})

// The book is paused at 20:00. Progress can carry its time as a moment (at) or as its age on
// arrival (ageMs), and both put it before the pause here. Without either it counts as entered now,
// which resumes the book even though the clock hasn't moved on.
test.each([
  ['stays paused if progress from an hour before the pause arrives late', 'paused', { at: '2025-03-10T19:00:00Z' }],
  ['stays paused if progress from half a minute before the pause arrives late', 'paused', { ageMs: 30_000 }],
  ['is resumed by progress entered after the pause', 'reading', {}],
])('a paused book %s', async (_, status, time) => {
  const id = await addBook(server.db, ada, { status: 'reading', pageCount: 200 })
  await ada.patch(`/library/${id}`, { localDate, status: 'paused' })
  const { userBook } = await ada.post<ProgressResult>(`/library/${id}/progress`, { page: 60, minutes: 5, localDate, ...time })
  // The page is saved in all three cases, even if the book stays paused.
  expect(userBook).toMatchObject({ status, progressPage: 60 })
})

test('dates progress to its entry instead of its arrival half a minute later', async () => {
  const id = await addBook(server.db, ada, { status: 'reading' })
  const progress = { page: 60, minutes: 5, localDate, ageMs: 30_000 }
  const { userBook } = await ada.post<ProgressResult>(`/library/${id}/progress`, progress)
  // 20:00:00 minus the age of 30 seconds.
  expect(userBook.lastReadAt).toBe('2025-03-10T19:59:30.000Z')
})

// Positions in pages and in percent can be compared once the page count is known. Of 300 pages,
// 40% is page 120, which is behind page 200. In the second case, 80% is page 240, well ahead of
// the late page 100.
test.each([
  ['percentage', { page: 0, percent: 40 }, { page: 200 }, 200],
  ['page', { page: 100 }, { page: 0, percent: 80 }, 240],
])('a late %s doesn’t move a book back whose page count is known by now', async (_, late, latest, progressPage) => {
  const path = `/library/${await addBook(server.db, ada, { status: 'reading' })}`
  await ada.post(`${path}/progress`, { ...latest, minutes: 0, localDate })
  // The page count must arrive between the two entries, so that the later position is converted
  // before the late one is compared with it.
  await ada.patch(path, { pageCount: 300, localDate })
  await ada.post(`${path}/progress`, { ...late, minutes: 0, localDate, at: '2025-03-10T19:00:00Z' })
  expect(await ada.get(path)).toMatchObject({ progressPage })
})

// Without a page count, a page and a percentage can't be converted into each other, so the time of
// the entries decides. The position that loses is set to 0, as keeping both could leave two that
// contradict each other. In the last column, 70% of 300 pages gives page 210.
test.each([
  ['a page and then a percentage', [{ page: 80 }, { page: 0, percent: 70 }], [0, 70], 210],
  ['a percentage and then a page', [{ percent: 40 }, { page: 200 }], [200, 0], 200],
  ['a page and then a late percentage', [{ page: 200 }, { percent: 40, at: '2025-03-10T19:00:00Z' }], [200, 0], 200],
  ['a percentage and then a late page', [{ percent: 70 }, { page: 80, at: '2025-03-10T19:00:00Z' }], [0, 70], 210],
])('a book without a page count only keeps its latest position after %s', async (_, entries, position, pageOf300) => {
  const path = `/library/${await addBook(server.db, ada, { status: 'reading' })}`
  const loadPosition = async () => {
    const { progressPage, percent } = await ada.get<UserBook>(path)
    return [progressPage, percent]
  }
  const [first, second] = entries
  await ada.post(`${path}/progress`, { ...first, minutes: 0, localDate })
  await ada.patch(path, { status: 'read', localDate })
  // This entry arrives while the book is finished. It must still update the position that
  // reopening brings back.
  await ada.post(`${path}/progress`, { ...second, minutes: 0, localDate })
  await ada.patch(path, { status: 'reading', localDate })
  expect(await loadPosition(), 'the book was finished in between and reopened').toEqual(position)
  // Repeats both entries while the book is being read, which must lead to the same position as the
  // detour through “read”.
  for (const entry of entries) await ada.post(`${path}/progress`, { ...entry, minutes: 0, localDate })
  expect(await loadPosition()).toEqual(position)
  expect(await ada.patch(path, { pageCount: 300, localDate })).toMatchObject({ progressPage: pageOf300 })
})

test('starting a reread twice adds one reading and keeps the finished one', async () => {
  const id = await addBook(server.db, ada, {
    status: 'read', finishedOn: '2024-05-05', rating: 4, private: true, format: 'audio', coverColor: '#112233',
  })
  // The new reading takes over how the book is kept, such as its format, colour and privacy, but
  // not its rating or position.
  const again = await ada.post<UserBook>(`/library/${id}/reread`)
  expect(again).toMatchObject({
    status: 'reading', rereadIndex: 1, startedOn: localDate, progressPage: 0, rating: null, private: true,
    format: 'audio', coverColor: '#112233', book: { myUserBookId: again.id },
  })
  // A second request, for example from a double tap, returns the reread that is already open.
  expect((await ada.post<UserBook>(`/library/${id}/reread`)).id).toBe(again.id)
  // Privacy belongs to the book as a whole: changing it on the first reading changes the reread
  // too, as the list below shows.
  await ada.put(`/library/${id}/private`, { private: false })
  setClock('2025-03-10T21:00:00Z')
  // Changes the older reading an hour later. The reread must still come first in the list.
  await ada.patch(`/library/${id}`, { localDate, rating: 5 })
  expect((await ada.get<UserBook[]>('/library')).map(book => [book.rereadIndex, book.private, book.status]))
    .toEqual([[1, false, 'reading'], [0, false, 'read']])
  await ada.delete(`/library/${again.id}`)
  // Once the reread is gone, the book points to the finished reading again.
  expect((await ada.get<UserBook>(`/library/${id}`)).book.myUserBookId).toBe(id)
  expect(await ada.errorCode('DELETE', `/library/${again.id}`)).toBe('not_found')
})

/**
 * A complete review, since leaving out a field such as the pace is an error. Tests replace single
 * fields of it.
 */
const review = {
  rating: 4.5, text: 'Salt in every line.', spoiler: false, moods: ['sad', 'dark'], pace: 'slow', drivenBy: 'both',
  visibility: 'friends', warnings: [{ topic: 'war', strength: 'light' }],
}

test('a review and its book share one rating', async () => {
  const id = await addBook(server.db, ada)
  expect(await ada.errorCode('GET', `/library/${id}/review`)).toBe('not_found')
  // The request returns the review exactly as it was sent.
  expect(await ada.put(`/library/${id}/review`, review)).toEqual(review)
  expect(await ada.get(`/library/${id}`)).toMatchObject({ rating: 4.5, hasReview: true })
  // Changes the rating through the book, after it was set through the review above, so both
  // directions are covered.
  await ada.patch(`/library/${id}`, { localDate, rating: 2 })
  expect(await ada.get(`/library/${id}/review`)).toEqual({ ...review, rating: 2 })
})

// The limit of 1000 counts an emoji as one character, although it takes two UTF-16 units. Four
// moods have an error code of their own, while a repeated mood or two strengths for the same topic
// make the body invalid. The undefined pace disappears from the JSON and so tests a missing field.
test.each([
  [{ text: '📚'.repeat(1000) }, 'no error'],
  [{ text: 'x'.repeat(1001) }, 'text_too_long'],
  [{ moods: ['sad', 'dark', 'tense', 'funny'] }, 'too_many_moods'],
  [{ moods: ['sad', 'sad'] }, 'invalid_body'],
  [{ warnings: [{ topic: 'war', strength: 'light' }, { topic: 'war', strength: 'heavy' }] }, 'invalid_body'],
  [{ pace: undefined }, 'invalid_body'],
])('saving a review with %o results in %s', async (change, outcome) => {
  const path = `/library/${await addBook(server.db, ada)}/review`
  const body = { ...review, ...change }
  if (outcome === 'no error') expect(await ada.put(path, body)).toEqual(body)
  else expect(await ada.errorCode('PUT', path, body)).toBe(outcome)
})

test('a long imported review can be extended until a text of the usual length replaces it', async () => {
  const id = await addBook(server.db, ada)
  // Inserted directly, because the API would refuse a new review with 1001 characters. The
  // imported mark is what allows the longer text.
  await server.db.insert(reviews).values({
    userBookId: id, text: 'x'.repeat(1001), spoiler: false, visibility: 'friends', imported: true,
  })
  const path = `/library/${id}/review`
  // Exactly at the limit for imported reviews, again counted in whole emoji.
  const extended = { ...review, text: '📚'.repeat(50_000) }
  expect(await ada.put(path, extended)).toEqual(extended)
  expect(await ada.errorCode('PUT', path, { ...review, text: 'x'.repeat(50_001) })).toBe('text_too_long')
  // A text within the usual limit ends the exception, so one character more is refused from now
  // on.
  await ada.put(path, { ...review, text: 'x'.repeat(1000) })
  expect(await ada.errorCode('PUT', path, { ...review, text: 'x'.repeat(1001) })).toBe('text_too_long')
})

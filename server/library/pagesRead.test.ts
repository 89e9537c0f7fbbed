/*
 * Checks what the server reports about pages, minutes and seconds per page when positions arrive
 * mistyped, repeated or late. The tests send progress and sessions through a `reader`, then
 * compare the answers of `/recap` and `/library` with expected numbers. One test plays random days
 * through `readFor2Weeks`, which keeps its own tally of the real reading next to the requests. The
 * others send short fixed lists, several of them through `pagesPerEvening`. Where days matter,
 * `setClock` has to run before the requests, because the server compares reported times with its
 * clock.
 */
import { randomUUID } from 'node:crypto'
import { expect, test } from 'vitest'
import { addDays } from '@contract/days'
import type { Day, RecapDay, UserBook } from '@contract/records'
import type { SessionDay } from '@contract/sessionDays'
import { addBook, setClock, useServer } from '../testing'

const server = useServer()
const [firstDay, lastDay] = ['2025-03-01', '2025-03-14']
/**
 * The simulation reads at most 14 days × 3 sessions × 14 pages = 588 pages, so finishing the book
 * always leaves pages to add.
 */
const pageCount = 900

/** Returns pseudo-random numbers that are the same for each seed. */
function seededRandom(seed: number) {
  // The seed must not be 0, or the state and every number drawn from it would stay 0.
  let state = seed * 7919
  const upTo = (max: number) => {
    // Each draw advances the shared state, so adding, removing or reordering a draw changes the
    // rest of the scenario for that seed.
    state = state * 48_271 % 2_147_483_647
    // `max` is included: `upTo(14)` returns 0 to 14.
    return state % (max + 1)
  }
  return { upTo, happens: (percent: number) => upTo(99) < percent }
}

/**
 * Simulates two weeks with one book and returns what was really read on each day. The reader mistypes and corrects
 * pages, retries requests whose response was lost, and reads offline, so some requests arrive days later in any order.
 */
async function readFor2Weeks(seed: number) {
  const { upTo, happens } = seededRandom(seed)
  setClock(`${firstDay}T06:00:00Z`)
  const reader = await server.reader(`reader${seed}`)
  await reader.patch('/streak', { threshold: 'page', today: firstDay })
  const userBookId = await addBook(server.db, reader, { status: 'reading', pageCount })
  // Filled when the reading happens, not when a request is sent, so it doesn't depend on how or
  // when the server hears of it.
  const readByDay = new Map<Day, { minutes: number, pages: number }>()
  const unsentRequests: (() => Promise<unknown>)[] = []
  let page = 0

  async function readAndReport(localDate: Day, hour: number, pages: number, minutes: number) {
    const now = new Date(`${localDate}T${hour}:00:00Z`)
    setClock(now)
    const startPage = page
    // Moves the book's real page as well. From page 30, reading 12 pages gives a `startPage` of 30
    // and an `endPage` of 42.
    const endPage = page += pages
    const earlier = readByDay.get(localDate) ?? { minutes: 0, pages: 0 }
    readByDay.set(localDate, { minutes: earlier.minutes + minutes, pages: earlier.pages + pages })

    // The id is created once per reading, so saving again with another end page changes the same
    // session instead of adding a second one.
    const session = { id: randomUUID(), startedAt: new Date(now.getTime() - minutes * 60_000).toISOString() }
    const saveSession = (endPage: number) => reader.post('/sessions', {
      ...session, userBookId, durationS: minutes * 60, startPage, endPage, localDate,
    })
    // Minutes default to 0 so that correcting a page doesn't count the minutes twice.
    const logProgress = (page: number, minutes = 0, at?: string) =>
      reader.post(`/library/${userBookId}/progress`, { page, minutes, localDate, at })

    const typedPage = happens(30) ? endPage + upTo(500) : endPage
    if (happens(20)) {
      // The time is captured now, since the clock will have moved on when the request is sent.
      unsentRequests.push(() => logProgress(endPage, minutes, now.toISOString()))
      return
    }
    if (!minutes || happens(30)) {
      await logProgress(typedPage, minutes)
      if (typedPage !== endPage) await logProgress(endPage)
      return
    }
    if (happens(60)) await saveSession(startPage)
    if (happens(50)) {
      // If the session was already saved with `startPage`, the server knows its minutes but learns
      // its pages only later.
      unsentRequests.push(() => saveSession(endPage))
      return
    }
    await saveSession(typedPage)
    const correctedPage = happens(50) ? endPage : typedPage
    await (correctedPage === endPage ? saveSession(endPage) : logProgress(endPage))
    // Repeats a request as after a lost response. If the page was corrected through progress, this
    // sends the mistyped page again, which must not undo the correction: after 420, then 42, a
    // repeated 420 still has to leave the book at 42.
    if (happens(50)) await saveSession(correctedPage)
  }

  for (let day: Day = firstDay; day <= lastDay; day = addDays(day, 1)) {
    for (const hour of [10, 15, 21]) {
      const [pages, minutes] = [upTo(14), upTo(30)]
      // A reading of 0 pages and 0 minutes is skipped, because its entry in `readByDay` would make
      // the test expect a stamp.
      if (happens(50) && pages + minutes) await readAndReport(day, hour, pages, minutes)
    }
    while (unsentRequests.length && happens(50)) {
      // Takes a random request out of the queue, so requests arrive in any order but each is sent
      // once.
      const [send] = unsentRequests.splice(upTo(unsentRequests.length - 1), 1)
      await send?.()
    }
  }
  if (happens(50)) {
    // Ensures that the last day has an entry, to which the remaining pages are added below.
    await readAndReport(lastDay, 22, 0, 5)
    await reader.patch(`/library/${userBookId}`, { status: 'read', localDate: lastDay })
    const last = readByDay.get(lastDay)
    if (last) last.pages += pageCount - page
    page = pageCount
  }
  // These may arrive after the book was finished and must still count on their own days.
  for (const send of unsentRequests) await send()
  return { reader, userBookId, readByDay, page }
}

test.each([1, 2, 3])('counts each page once, on the day on which it was read (seed %i)', async seed => {
  const { reader, userBookId, readByDay, page } = await readFor2Weeks(seed)
  expect((await reader.get<UserBook>(`/library/${userBookId}`)).progressPage).toBe(page)
  for (let day: Day = firstDay; day <= lastDay; day = addDays(day, 1)) {
    const { minutes, pages, state } = await reader.get<RecapDay>(`/recap?date=${day}&today=${day}`)
    const expected = readByDay.get(day)
    // A day with minutes but no pages also earns a stamp.
    expect([day, minutes, pages, state])
      .toEqual([day, expected?.minutes ?? 0, expected?.pages ?? 0, expected ? 'stamp' : 'none'])
  }
})

type Step = number | 'finish'
/**
 * Each step takes one evening, so a list can have at most five steps.
 */
const evenings: Day[] = ['2025-03-01', '2025-03-02', '2025-03-03', '2025-03-04', '2025-03-05']

/** Reports one position each evening and returns the number of pages counted for each. */
async function pagesPerEvening(steps: Step[], book: Parameters<typeof addBook>[2], inPercent = false) {
  const reader = await server.reader('ada')
  const userBookId = await addBook(server.db, reader, { status: 'reading', ...book })
  for (const [index, step] of steps.entries()) {
    const localDate = evenings[index] ?? lastDay
    setClock(`${localDate}T20:00:00Z`)
    if (step === 'finish') await reader.patch(`/library/${userBookId}`, { status: 'read', localDate })
    else {
      // Page 0 with a percentage is saved as a percentage without a page.
      const position = inPercent ? { page: 0, percent: step } : { page: step }
      await reader.post(`/library/${userBookId}/progress`, { ...position, minutes: 0, localDate })
    }
  }
  setClock(`${lastDay}T20:00:00Z`)
  // With 100 pages, each percent equals one page, so 50% counts as 50 pages.
  if (inPercent) await reader.patch(`/library/${userBookId}`, { pageCount: 100, localDate: lastDay })
  // Read only after all steps, because a later position decides whether an earlier one was a
  // typing error.
  const recaps = steps.map((_, index) => reader.get<RecapDay>(`/recap?date=${evenings[index]}&today=${lastDay}`))
  return (await Promise.all(recaps)).map(({ pages }) => pages)
}

// In the third case, 60 is below 200, so 21 is believed. The first evening already passed page 21
// and keeps 21 pages, the next two get 0, and the last gets 60 − 21 = 39.
test.each<[string, Step[], number[]]>([
  ['21 is a typing error if the next page is further on than before', [100, 200, 21, 240], [100, 100, 0, 40]],
  ['21 is a typing error if the next page is the same as before', [100, 200, 21, 200], [100, 100, 0, 0]],
  ['21 is a correction if the next page is lower than before', [100, 200, 21, 60], [21, 0, 0, 39]],
  ['420 is a typing error if 42 follows', [420, 42, 60], [42, 0, 18]],
  ['21 is a typing error even if the book was finished in between', [200, 21, 'finish', 240], [200, 0, 0, 40]],
  ['21 and 25 are both typing errors', [200, 21, 240, 25, 260], [200, 0, 40, 0, 20]],
])('distinguishes typing errors from corrections when counting pages: %s', async (_, steps, pages) => {
  expect(await pagesPerEvening(steps, { pageCount: 900 })).toEqual(pages)
})

test('a percentage that was entered too low by mistake doesn’t reduce the pages counted before', async () => {
  expect(await pagesPerEvening([50, 6, 70], {}, true)).toEqual([50, 0, 20])
})

test.each<[string, Parameters<typeof addBook>[2], number[]]>([
  ['no pages up to the first position of a book imported as being read', { imported: true }, [0, 12]],
  ['all pages up to the first position of a book imported as TBR', { imported: true, status: 'tbr' }, [143, 12]],
])('counts %s', async (_, book, pages) => {
  expect(await pagesPerEvening([143, 155], { pageCount: 300, ...book })).toEqual(pages)
})

// Entries are listed in order of arrival. In the second case, page 120 arrives last but was
// reached first, so the days get 120 and 150 − 120 = 30 pages, and the book stays on page 150.
test.each<[string, [page: number, at: string][], number, number[]]>([
  ['with a typing error that was corrected at once', [[420, '2025-03-01T21:00:00Z'], [42, '2025-03-01T21:01:00Z']], 42, [42, 0]],
  ['after later progress has arrived', [[150, '2025-03-02T20:00:00Z'], [120, '2025-03-01T21:00:00Z']], 150, [120, 30]],
])('counts progress that arrives late on the day it was made, %s', async (_, entries, progressPage, pages) => {
  setClock('2025-03-04T08:00:00Z')
  const reader = await server.reader('ada')
  const userBookId = await addBook(server.db, reader, { status: 'reading', pageCount })
  for (const [page, at] of entries) {
    await reader.post(`/library/${userBookId}/progress`, { page, minutes: 0, localDate: at.slice(0, 10), at })
  }
  const pagesOn = async (date?: Day) => (await reader.get<RecapDay>(`/recap?date=${date}&today=2025-03-04`)).pages
  expect([await pagesOn(evenings[0]), await pagesOn(evenings[1])]).toEqual(pages)
  expect(await reader.get<UserBook>(`/library/${userBookId}`)).toMatchObject({ progressPage })
})

type TypedProgress = [page: number, minutes: number]
type Session = { endPage: number, durationS: number, earlier?: SessionDay }

// In the third case, the first 120 pages are left out together with their minutes, so 1800 seconds
// for 30 pages give 60. In the case over midnight, `durationS` already includes the earlier 30
// seconds: 70 / 2 = 35.
test.each<[string, (TypedProgress | Session)[], number | null]>([
  ['minutes with pages', [[20, 30], [40, 10]], 60],
  ['a book whose first half was logged without minutes', [[200, 0], [230, 30]], 60],
  ['a book whose first half was logged with the first minutes', [[120, 30], [150, 30]], 60],
  ['a comic', [[20, 10], [120, 10]], 10],
  ['minutes with pages, but not a session of a few seconds', [[20, 20], { endPage: 51, durationS: 3 }], 60],
  ['a session of 30 + 40 seconds over midnight', [{ endPage: 2, durationS: 70, earlier: { localDate: '2025-02-28', durationS: 30 } }], 35],
  ['minutes without pages', [[0, 30]], null],
  ['pages without minutes', [[20, 0]], null],
])('calculates the seconds per page from %s', async (_, entries, secondsPerPage) => {
  const reader = await server.reader('ada')
  const userBookId = await addBook(server.db, reader, { status: 'reading', pageCount })
  for (const entry of entries) {
    if (Array.isArray(entry)) {
      const [page, minutes] = entry
      await reader.post(`/library/${userBookId}/progress`, { page, minutes, localDate: firstDay })
    } else {
      const session = { id: randomUUID(), startedAt: new Date().toISOString(), startPage: 0, localDate: firstDay }
      await reader.post('/sessions', { ...session, ...entry, userBookId })
    }
  }
  expect(await reader.get<UserBook>(`/library/${userBookId}`)).toMatchObject({ secondsPerPage })
})

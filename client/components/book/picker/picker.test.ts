// @vitest-environment happy-dom
import { enableAutoUnmount, flushPromises, mount } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import type { Status } from '@contract/keys'
import type { UserBook } from '@contract/records'
import Skeleton from '@/components/layout/Skeleton.vue'
import { call } from '@/core/call'
import { loadFallbackTexts } from '@/i18n'
import { refetchNeeded } from '@/stores/events'
import { fakeServer } from '@/testing/fakeServer'
import BookPickerSheet from './BookPickerSheet.vue'
import { filterOwnBooks, ownBooksOf, titleLetter } from './ownBooks'

enableAutoUnmount(afterEach)
beforeAll(loadFallbackTexts)
// The date is fixed, and timeouts run only when a test advances them. Other timers stay real, so
// `flushPromises` works without moving the clock. Vitest runs the returned function after each
// test.
beforeEach(() => {
  setActivePinia(createPinia())
  vi.useFakeTimers({ now: new Date(2025, 2, 14), toFake: ['Date', 'setTimeout', 'clearTimeout'] })
  return () => vi.useRealTimers()
})

/**
 * The id defaults to the title, so two entries with the same title count as one work.
 */
const userBook = (title: string, status: Status, id = title) =>
  ({ status, book: { id, title, authors: [], pages: null } }) as unknown as UserBook

// An article counts only if a space and more text follow it: "Theatre" keeps its t, and "Das"
// alone is a title. An empty title gives an empty letter.
test.for([
  ['The Harbour', 'h'], ['Het Huis', 'h'], ['a garden', 'g'], ['Theatre', 't'], ['Das', 'd'], ['', ''],
])('the title %j is sorted under %j', ([title = '', letter]) => expect(titleLetter(title)).toBe(letter))

test('a single letter finds all own books that begin with it, and an empty search shows the first 30', () => {
  const many = Array.from({ length: 400 }, (_, i) => userBook(`The H${i}`, 'tbr'))
  const books = ownBooksOf([userBook('Hail', 'read'), userBook('Hail', 'tbr'), ...many, userBook('Garden', 'tbr')])
  // The two entries of "Hail" become one work, which makes 1 + 400 + 1 = 402.
  expect(books).toHaveLength(402)
  // All but "Garden" are under h, so 401 are found. The limit of 30 applies only without a single
  // letter, and spaces and capitals in the query don't matter.
  expect(filterOwnBooks(books, ' H ')).toHaveLength(401)
  expect(filterOwnBooks(books, '')).toHaveLength(30)
})

test('the book picker shows the beginning of its list when the text changes', async () => {
  // All 300 books are under h, so the list stays long after typing, and the position can't return
  // to 0 merely because the list got short.
  fakeServer({ 'GET /library': Array.from({ length: 300 }, (_, i) => userBook(`The H${i}`, 'tbr')) })
  const sheet = mount(BookPickerSheet, { props: { open: true, title: 'Pick' } })
  await flushPromises()
  const list = sheet.get('.list').element
  list.scrollTop = 900
  await sheet.get('input').setValue('h')
  expect(list.scrollTop).toBe(0)
})

test('the book picker ignores late results of an older search', async () => {
  const server = fakeServer({ 'GET /library': [userBook('Own', 'tbr')] })
  const sheet = mount(BookPickerSheet, { props: { open: true, title: 'Pick' } })
  await flushPromises()
  const offered = () => sheet.findAll('[data-testid="picker-book"]').map(book => book.get('.strong').text())
  // Advances the clock by the typing pause of 300 ms, after which the search starts.
  const type = async (text: string) => {
    await sheet.get('input').setValue(text)
    await vi.advanceTimersByTimeAsync(300)
  }
  const answer = async (text: string) => {
    server.call(`GET /books/search?q=${text}`).answer({ results: [userBook(`Found ${text}`, 'tbr').book] })
    await flushPromises()
  }
  expect(offered()).toEqual(['Own'])

  await type('em')
  await type('emma')
  await answer('emma')
  // The older request is answered last, and would replace the newer results if the picker took
  // answers as they come.
  await answer('em')
  expect(offered()).toEqual(['Found emma'])

  await type('emil')
  // Only changes the text, without waiting for the pause, so no request for "emily" exists yet.
  // The change itself must already make the answer for "emil" outdated, and the earlier results
  // stay visible.
  await sheet.get('input').setValue('emily')
  await answer('emil')
  expect(offered()).toEqual(['Found emma'])

  await type('dune')
  // An empty text returns to the own books at once, and the late answer must not bring the results
  // back.
  await type('')
  await answer('dune')
  expect(offered()).toEqual(['Own'])

  await type('qqq')
  server.call('GET /books/search?q=qqq').answer({ results: [] })
  await flushPromises()
  expect(sheet.text()).toContain('No books found.')
  await type('emma')
  server.call('GET /books/search?q=emma').dropConnection()
  await flushPromises()
  expect(offered(), 'a failed search shows own books instead of "No books found"').toEqual(['Own'])

  await sheet.get('[data-testid="picker-book"]').trigger('click')
  expect(sheet.emitted('pick')).toMatchObject([[{ id: 'Own' }]])
  expect(sheet.emitted('close')).toHaveLength(1)
})

test('the book picker lists books on the TBR under the letters from the server, and can load them again', async () => {
  // The letters from the server decide both which books appear and where: "Oz" has none and is
  // left out, and "O crime" is under c despite its title.
  const library = [userBook('O crime', 'tbr'), userBook('Orlando', 'read'), userBook('Orlando', 'tbr'), userBook('Oz', 'read')]
  const server = fakeServer({ 'GET /library': library })
  const loadTbrLetters = () => call('GET /challenges/:id/tbr', { params: { id: 'abc' } })
  const sheet = mount(BookPickerSheet, { props: { open: true, title: 'Find', initial: 'O', loadTbrLetters } })
  const offered = () => sheet.findAll('[data-testid="picker-book"]').map(book => book.get('.strong').text())
  // Looks up the call anew each time, since the letters are requested three times in this test.
  const letters = () => server.call('GET /challenges/abc/tbr')
  await flushPromises()
  // The library has been answered, but the list waits for the letters too, so placeholders are
  // still shown.
  expect(sheet.findAllComponents(Skeleton)).toHaveLength(3)

  letters().refuse('internal', 500)
  await flushPromises()
  await sheet.get('[data-testid="picker-retry"]').trigger('click')
  letters().answer({ 'O crime': 'C', Orlando: 'O' })
  await flushPromises()
  expect(offered()).toEqual(['Orlando'])
  await sheet.get('input').setValue('c')
  expect(offered()).toEqual(['O crime'])

  // The rule for the library holds this same array, so the next load includes the new book. The
  // query is still "c" then.
  library.push(userBook('Circe', 'tbr'))
  void refetchNeeded.trigger()
  await flushPromises()
  letters().answer({ 'O crime': 'C', Orlando: 'O', Circe: 'C' })
  await flushPromises()
  expect(offered(), 'a book added on another device appears in the open sheet').toEqual(['O crime', 'Circe'])
})

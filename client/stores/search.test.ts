// @vitest-environment happy-dom
import { flushPromises } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import type { Book, CurrentUser, UserBook } from '@contract/records'
import { translator } from '@/i18n'
import { fakeServer } from '@/testing/fakeServer'
import { useAuthStore } from './auth'
import { workStatusChanged } from './events'
import { useLibraryStore } from './library'
import { useSearchStore } from './search'

/**
 * Drives the search store against a fake server whose calls stay open until a test answers them,
 * so that the order of local and external responses can be chosen freely. A fresh store, server
 * and empty storage come from `openSearch` before each test. Typing sets `query` before it calls
 * `run`, because the store drops a response once the field's text or the other parameters differ
 * from those it was sent with. Calls are looked up by their full URL, and `flushPromises` must
 * follow an answer before its effect can be checked.
 */
const books = (from: number, count: number) => Array.from({ length: count }, (_, i) => ({ id: `${from + i}` }) as Book)
const found = (results: Book[], pending = false, suggestion: string | null = null) => ({ results, pending, suggestion })

/**
 * The text is inserted as it is, so a caller has to encode it: "emma d" is passed as "emma+d". The
 * languages are the store's default ones, which stay at two while the app's language is one of
 * them.
 */
const params = (text: string) => `q=${text}&limit=20&lang=nl%2Cen`
const local = (text: string) => `GET /books/search?${params(text)}&defer=true`
const remote = (text: string) => `GET /books/search/remote?${params(text)}`

function openSearch() {
  localStorage.clear()
  setActivePinia(createPinia())
  const search = useSearchStore()
  const type = (text: string) => {
    search.query = text
    return search.run(text)
  }
  return { server: fakeServer(), search, type }
}
let { server, search, type } = openSearch()
beforeEach(() => { ({ server, search, type } = openSearch()) })

test('ignores responses to outdated searches', async () => {
  void type('du')
  void type('dune')
  server.call(local('dune')).answer(found(books(1, 2)))
  await flushPromises()
  // The field says "dune" by now, so this late answer is dropped before `addToRecent`, which is
  // why "du" is missing from `recent`.
  server.call(local('du')).answer(found(books(9, 1)))
  await flushPromises()
  expect(search).toMatchObject({ searched: 'dune', loading: false, recent: ['dune'] })
  expect(search.results).toHaveLength(2)

  void type('dune')
  // A changed genre makes the running search outdated without a new one: `paramsKey()` no longer
  // equals the key taken at its start, so the empty answer can't replace the two results.
  search.genre = 'horror'
  server.call(local('dune')).answer(found([]))
  await flushPromises()
  expect(search.results).toHaveLength(2)
})

test('ignores the failure of an earlier identical search', async () => {
  void type('dune')
  // Kept in a variable because the next call has the same name. Text and parameters are equal too,
  // so nothing but `startCall` can tell that this search is the older one.
  const first = server.call(local('dune'))
  void type('dune')
  server.call(local('dune')).answer(found(books(1, 2)))
  await flushPromises()
  first.dropConnection()
  await flushPromises()
  expect(search).toMatchObject({ searched: 'dune', error: null, loading: false })
})

test('results show the pending status of a book, and its old one if the change fails', async () => {
  const library = useLibraryStore()
  library.remember({ id: 'mine', status: 'reading', book: { id: '1' } } as UserBook)
  const givingUp = library.patch('mine', { status: 'dnf' })
  void type('dune')
  // The server doesn't know the change yet and still says "reading". The store puts the pending
  // "dnf" back after it has replaced the results.
  server.call(local('dune')).answer(found([{ id: '1', myStatus: 'reading' } as Book]))
  await flushPromises()
  expect(search.results[0]?.myStatus).toBe('dnf')

  server.call('PATCH /library/mine').refuse('internal', 500)
  await expect(givingUp).rejects.toMatchObject({ code: 'internal' })
  expect(search.results[0]?.myStatus).toBe('reading')
})

test('adds results from the external catalogue, up to 40 in total', async () => {
  void type('dune')
  server.call(local('dune')).answer(found(books(1, 25), true))
  await flushPromises()
  expect(search).toMatchObject({ searched: 'dune', loading: false, remoteLoading: true })
  // Books 20 to 55 arrive while 1 to 25 are shown. The six known ones, 20 to 25, are skipped, and
  // 40 - 25 = 15 places are left, which 26 to 40 fill.
  server.call(remote('dune')).answer(found(books(20, 36)))
  await flushPromises()
  expect(search.results.map(({ id }) => Number(id))).toEqual(Array.from({ length: 40 }, (_, i) => i + 1))
  expect(search.remoteLoading).toBe(false)
})

test('uses the external catalogue\'s title of an edition', async () => {
  const book = { id: '1', title: 'The Hobbit' } as Book
  void type('9783608960358')
  server.call(local('9783608960358')).answer(found([book], true))
  await flushPromises()
  // The id is already among the results, so the book isn't added again and just its title is
  // replaced.
  server.call(remote('9783608960358')).answer(found([{ ...book, title: 'Der Hobbit' }]))
  await flushPromises()
  expect(search.results).toMatchObject([{ title: 'Der Hobbit' }])
})

test('shows an error of the external catalogue only if there are no other results', async () => {
  void type('dune')
  server.call(local('dune')).answer(found(books(1, 1), true))
  await flushPromises()
  server.call(remote('dune')).refuse('provider_unavailable', 503)
  await flushPromises()
  expect(search).toMatchObject({ error: null, remoteLoading: false })

  void type('emma')
  server.call(local('emma')).answer(found([], true))
  await flushPromises()
  // An empty local answer doesn't end the waiting, as the external catalogue may still find
  // something.
  expect(search.loading).toBe(true)
  // Without results to fall back on, the error is passed on to `run`, which puts its code into
  // `error`.
  server.call(remote('emma')).refuse('provider_unavailable', 503)
  await flushPromises()
  expect(search).toMatchObject({ error: 'provider_unavailable', loading: false })
})

test('searches in the app\'s language, too, until the reader chooses languages', async () => {
  await translator.setLocale('pl')
  expect(search.langs).toEqual(['nl', 'en', 'pl'])
  search.langs = ['de']
  // Shows that the chosen languages no longer follow the app's language. It also resets the
  // translator, which the tests share: "pl" would add a third language to the URLs expected by
  // `params`.
  await translator.setLocale('en')
  expect(search.langs).toEqual(['de'])
})

test('clearing the field cancels a pending search', async () => {
  void type('dune')
  // A blank text returns before `startCall`, so the first search still counts as the newest. It is
  // dropped because the field no longer contains "dune".
  void type(' ')
  server.call(local('dune')).answer(found(books(1, 1)))
  await flushPromises()
  expect(search).toMatchObject({ results: [], loading: false, recent: [] })
})

test('results show a changed status', async () => {
  void type('dune')
  server.call(local('dune')).answer(found(books(1, 2)))
  await flushPromises()
  await workStatusChanged.trigger({ workId: '2', status: 'reading', userBookId: 'mine' })
  expect(search.results[1]).toMatchObject({ myStatus: 'reading', myUserBookId: 'mine' })
})

test('pauses while typing add only one recent search', async () => {
  // Just the clock is faked, since `addToRecent` compares times from `Date.now()`. Other timers
  // stay real.
  vi.useFakeTimers({ toFake: ['Date'] })
  onTestFinished(() => { vi.useRealTimers() })
  // After 9 seconds "emma d" is a new entry. The next "emma" follows within 2 seconds and is a
  // prefix of it, so it replaces it, and "emma don" replaces that in turn, starting again from the
  // list before "emma d". "dune" comes just as soon but shares no beginning, so it is added.
  for (const [text, pause] of [['emma', 0], ['emma d', 9000], ['emma', 1000], ['emma don', 1000], ['dune', 1000]] as const) {
    vi.setSystemTime(Date.now() + pause)
    void type(text)
    server.call(local(text.replace(' ', '+'))).answer(found([]))
    await flushPromises()
  }
  expect(search.recent).toEqual(['dune', 'emma don', 'emma'])
})

test('removes recent searches on sign-out, even if the search wasn\'t opened', async () => {
  server.rules['GET /me'] = { id: 'mara' } as CurrentUser
  await useAuthStore().load()
  localStorage.setItem('ruvo.recentSearches', '["dune"]')
  await useAuthStore().forgetSession()
  // The store empties its own list when the reader changes, so the list is read from storage again
  // to prove that the stored one is gone as well.
  search.init()
  expect(search.recent).toEqual([])
})

test('ignores invalid stored searches', () => {
  // Broken JSON and JSON that isn't a list both give an empty list, while a list with a wrong
  // entry loses just that entry.
  for (const [stored, recent] of [['{', []], ['"dune"', []], ['["dune",1,"emma"]', ['dune', 'emma']]] as const) {
    localStorage.setItem('ruvo.recentSearches', stored)
    search.init()
    expect(search.recent).toEqual(recent)
  }
})

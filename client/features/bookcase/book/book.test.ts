// @vitest-environment happy-dom
import { flushPromises } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { beforeAll, expect, test } from 'vitest'
import type { UserBook } from '@contract/records'
import { loadFallbackTexts } from '@/i18n'
import { useShelfStore } from '@/stores/bookcase'
import { useUiStore } from '@/stores/ui'
import { fakeServer } from '@/testing/fakeServer'
import { dayKey } from '@/utils/dates/days'
import { useBookPanel } from './useBookPanel'

beforeAll(loadFallbackTexts)

test('the date of a book includes the year, unless it is the current one', () => {
  setActivePinia(createPinia())
  const authorAndDate = (finishedOn: string) => useBookPanel({
    id: 'a', status: 'read', finishedOn, book: { title: 'A', authors: [{ name: 'Ada Vale' }] },
  } as UserBook).authorAndDate.value
  expect(authorAndDate('2006-11-09')).toBe('Ada Vale · read 9 November 2006')
  expect(authorAndDate(`${new Date().getFullYear()}-01-01`)).toBe('Ada Vale · read 1 January')
})

test('a book isn\'t started if another device has finished it already', async () => {
  setActivePinia(createPinia())
  const book = { id: 'a', status: 'tbr', startedOn: null, book: { id: 'work', title: 'A', authors: [] } }
  // The panel's copy still says `tbr`, while the server already has the book as read.
  const server = fakeServer({ 'GET /library/a': { ...book, status: 'read', finishedOn: '2024-03-01' } })
  const { startReading } = useBookPanel(book as unknown as UserBook)
  await startReading()
  // Fetching the record is enough to stop: no PATCH follows, and the status that comes back isn't
  // `reading`, so there is no toast either.
  expect([server.names(), useUiStore().toasts]).toEqual([['GET /library/a'], []])

  // Now the server has a start date that the panel's copy lacks, so the PATCH must leave
  // `startedOn` out.
  server.rules['GET /library/a'] = { ...book, startedOn: '2024-02-01' }
  server.rules['PATCH /library/a'] = { ...book, status: 'reading' }
  await startReading()
  const body = { status: 'reading', localDate: dayKey() }
  expect(server.call('PATCH /library/a').body, 'the start date on the server is kept').toEqual(body)
  expect(useUiStore().toasts).toMatchObject([{ key: 'kast.wheel.started' }])
})

test('a change of a book\'s privacy survives a reload of its shelf, and is undone if the server refuses it', async () => {
  setActivePinia(createPinia())
  const book = { id: 'a', status: 'tbr', private: false, book: { id: 'work', title: 'A', authors: [] } }
  const server = fakeServer({ 'GET /shelf/books?tab=tbr': { items: [book], counts: {} } })
  const shelf = useShelfStore()
  await shelf.loadTab('tbr')
  // A getter is passed because reloading the tab can put another object in this place.
  const { isPrivate } = useBookPanel(() => shelf.tabs.tbr?.[0] as UserBook)
  isPrivate.value = true
  // The reloaded record still says `private: false`, and the PUT hasn't been answered, so the
  // pending change has to win.
  await shelf.loadTab('tbr')
  expect(isPrivate.value).toBe(true)
  server.call('PUT /library/a/private').answer()
  await flushPromises()
  expect(isPrivate.value).toBe(true)

  // Of these three changes only the first is sent at once, which makes two requests with the
  // earlier PUT.
  isPrivate.value = false
  isPrivate.value = true
  isPrivate.value = false
  await flushPromises()
  const sent = () => server.names().filter(name => name === 'PUT /library/a/private').length
  expect(sent(), 'further requests wait for the pending one').toBe(2)
  // Each refusal lets the next waiting request go out, hence one turn per change.
  for (let left = 3; left > 0; left--) {
    server.call('PUT /library/a/private').refuse('server_error', 500)
    await flushPromises()
  }
  // With all three refused, the value falls back to true, the last one the server accepted, and
  // not to the false of the reload.
  expect(isPrivate.value).toBe(true)
})

// @vitest-environment happy-dom
import { flushPromises, enableAutoUnmount, mount } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { h, nextTick } from 'vue'
import type { Relation } from '@contract/keys'
import type { FindFriends, Person } from '@contract/records'
import { useUiStore } from '@/stores/ui'
import { fakeServer } from '@/testing/fakeServer'
import { parseEmailAddresses, hashContacts } from '@/utils/social/hashContacts'
import FoundPerson from './FoundPerson.vue'
import { useFindFriends } from './useFindFriends'
import { usePeopleSearch } from './usePeopleSearch'

const live = vi.hoisted(() => ({ update: () => {} }))
vi.mock('@/core/liveStream', () => ({ useLiveStream: (handlers: typeof live) => Object.assign(live, handlers) }))

enableAutoUnmount(afterEach)
beforeEach(() => { setActivePinia(createPinia()) })

function using<Result>(composable: () => Result): Result {
  let result: Result | undefined
  mount({ setup() { result = composable() }, render: () => h('div') })
  return result as Result
}

const person = (id: string) => ({ id, username: id, displayName: id }) as Person

test('a friend request reappears only if answering it failed', async () => {
  const findData = { inviteUsername: 'me', requests: ['ana', 'bo', 'cleo'].map(id => ({ person: person(id) })), contacts: [] }
  const server = fakeServer({ 'GET /social/find': findData })
  const { requests, answerRequest, load } = using(useFindFriends)
  await flushPromises()
  const open = () => requests.value?.map(request => request.person.id)

  const answers = [answerRequest(person('ana'), true), answerRequest(person('bo'), false)]
  expect(open()).toEqual(['cleo'])
  server.call('DELETE /social/friends/bo').answer()
  await answers[1]
  server.call('POST /social/friends/ana/accept').refuse('not_found', 404)
  await answers[0]
  expect(open()).toEqual(['ana', 'cleo'])
  expect(useUiStore().toasts.map(({ key }) => key)).toEqual(['social.g2.declined', 'errors.not_found'])

  // Bo has sent another request.
  await load()
  expect(open()).toEqual(['ana', 'bo', 'cleo'])
})

test('a friend request is shown as sent at once, and reverted if the server refuses it', async () => {
  const contact = { person: person('ana'), relation: 'none', reading: null, sharedBooks: 0 } as FindFriends['contacts'][number]
  const server = fakeServer()
  const { relationOf, befriend } = using(useFindFriends)
  const befriending = befriend(contact)
  expect(relationOf(contact)).toBe('requestSent')
  server.call('POST /social/friends').refuse('not_found', 404)
  await befriending
  expect(relationOf(contact)).toBe('none')
  void befriend(contact)
  server.call('POST /social/friends').answer({ relation: 'friend' })
  await flushPromises()
  expect(relationOf(contact)).toBe('friend')
})

test('adding a person by keyboard moves the focus to their name', async () => {
  const row = mount(FoundPerson, {
    props: {
      person: person('ana'), line: '@ana', relation: 'none' as Relation,
      onAdd: () => row.setProps({ relation: 'requestSent' }),
    },
    global: { stubs: { RouterLink: { template: '<a href="#"><slot /></a>' } } },
    attachTo: document.body,
  })
  const button = row.get<HTMLElement>('button')
  button.element.focus()
  await button.trigger('click')
  await nextTick()
  expect(document.activeElement).toBe(row.get('a').element)
})

test('the search starts when the typing pauses, and only shows results for the current text', async () => {
  vi.useFakeTimers()
  const server = fakeServer()
  const { searchText, searchResults } = using(usePeopleSearch)
  const type = async (typed: string, pause: number) => {
    searchText.value = typed
    await nextTick()
    await vi.advanceTimersByTimeAsync(pause)
  }
  await type('   ', 300)
  await type('a', 100)
  await type(' an&b ', 250)
  expect(server.names()).toEqual(['GET /social/people?q=an%26b'])
  await type('', 0)
  server.calls[0]?.answer([{ person: person('ana'), relation: 'none' }])
  await vi.advanceTimersByTimeAsync(10)
  expect(searchResults.value).toBeNull()

  // The shown people are updated when one of them accepts a request.
  await type('ana', 250)
  server.call('GET /social/people?q=ana').answer([{ person: person('ana'), relation: 'requestSent' }])
  await vi.advanceTimersByTimeAsync(10)
  live.update()
  server.call('GET /social/people?q=ana').answer([{ person: person('ana'), relation: 'friend' }])
  await vi.advanceTimersByTimeAsync(10)
  expect(searchResults.value?.[0]?.relation).toBe('friend')

  // A search that fails without a connection is repeated when the connection returns.
  await type('bo', 250)
  server.call('GET /social/people?q=bo').dropConnection()
  useUiStore().online = false
  await vi.advanceTimersByTimeAsync(10)
  useUiStore().online = true
  await nextTick()
  server.call('GET /social/people?q=bo').answer([{ person: person('bo'), relation: 'none' }])
  await vi.advanceTimersByTimeAsync(10)
  expect(searchResults.value?.[0]?.person.id).toBe('bo')
  vi.useRealTimers()
})

test('finds the addresses in a list copied from a mail program', () => {
  expect(parseEmailAddresses('"Ana Li" <ana@x.org>, Bo (bo.o\'neil@x.org)')).toEqual(['ana@x.org', 'bo.o\'neil@x.org'])
})

test('at most 2000 different addresses are sent, all of them as hashes', async () => {
  expect(parseEmailAddresses('Ana@x.org; bo@x.org,cleo\n@x  d@x')).toEqual(['Ana@x.org', 'bo@x.org', '@x', 'd@x'])
  expect(await hashContacts([' ABC@example.com', 'abc@example.com ', 'nobody'])).toEqual([
    '9eceb13483d7f187ec014fd6d4854d1420cfc634328af85f51d0323ba8622e21',
  ])
  expect(await hashContacts(Array.from({ length: 2500 }, (_, n) => `${n}@x.org`))).toHaveLength(2000)
})

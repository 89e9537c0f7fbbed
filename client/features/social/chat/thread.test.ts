// @vitest-environment happy-dom
import { enableAutoUnmount, flushPromises, mount } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { ref } from 'vue'
import type { ChatMessage, GroupRead } from '@contract/records'
import { loadFallbackTexts } from '@/i18n'
import { useSharedReadsStore } from '@/stores/sharedReads'
import { fakeServer } from '@/testing/fakeServer'
import { dayKey } from '@/utils/dates/days'
import ReadThread from './ReadThread.vue'

/**
 * Vitest moves `vi.mock` above the imports, so the object shared with its factory has to be
 * hoisted too. The empty `update` is replaced once a thread is mounted.
 */
const stream = vi.hoisted(() => ({ update: async (_: string | null) => {} }))
const live = ref(false)
vi.mock('@/core/liveStream', () => ({
  // Copies the component's handlers into `stream`, so that a test can fire an event itself with
  // `stream.update('emma')`. The shared `live` ref controls whether the thread has to poll.
  useLiveStream: (handlers: typeof stream) => ({ ...Object.assign(stream, handlers), live }),
}))

enableAutoUnmount(afterEach)
// Some tests look for displayed sentences, so the texts must be there before the first mount.
beforeAll(loadFallbackTexts)
beforeEach(() => {
  setActivePinia(createPinia())
  // Fakes only intervals, which puts polling under the control of the test while timeouts still
  // run normally.
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] })
  live.value = false
  // Vitest runs a function returned from `beforeEach` as cleanup after the test.
  return () => vi.useRealTimers()
})

/**
 * The rules of the fake server are keyed by method and full path including the query, so the date
 * has to match the one the store sends.
 */
const readCall = `GET /social/reads/emma?today=${dayKey()}`
const pageCall = (topic: number, more = '') => `GET /social/reads/emma/messages?topic=${topic}${more}`

/**
 * Opens chapters 1 to `openTo` out of four. `read(3, 7)` therefore has chapter 4 locked, and a
 * reader whose own chapter isn't among the topics.
 */
const read = (openTo: number, myChapter = openTo) => ({
  card: { kind: 'buddy', book: { title: 'Emma', authors: [] }, partners: [{ displayName: 'Sophie' }], readers: [], stopped: [] },
  members: [], conversations: [], myChapter, lockedFrom: null, lockedTo: null,
  topics: [1, 2, 3, 4].map(topic => ({ topic, open: topic <= openTo, unread: 0 })),
}) as unknown as GroupRead

/**
 * The body repeats the id, so the texts on screen show which messages are there and in what order.
 */
const message = (id: string, topic: number) => ({
  id, topic, groupReadId: 'emma', body: id, mine: false, createdAt: '2025-03-03T12:00:00.000Z',
  author: { id: 'sophie', displayName: 'Sophie', username: 'sophie' },
}) as ChatMessage
/**
 * `from` shifts the numbering: `page(1, 100, 50)` contains `1-50` to `1-149`, which leaves `1-0`
 * to `1-49` as older messages.
 */
const page = (topic: number, length: number, from = 0) =>
  Array.from({ length }, (_, index) => message(`${topic}-${from + index}`, topic))

/**
 * Mounts a thread and waits for the requests that have a rule. Calls without one are left for the
 * test to answer, refuse or drop through `server.call`. The returned functions read the DOM and
 * the emitted events anew each time.
 */
async function openThread(loadedRead: GroupRead, topic: number | null, rules: Record<string, unknown> = {}) {
  const server = fakeServer({ [readCall]: loadedRead, ...rules })
  const thread = mount(ReadThread, { props: { readId: 'emma', topic }, global: { stubs: { BookCover: true } } })
  await flushPromises()
  const shownTexts = () => thread.findAll('[data-testid="message"] p').map(bubble => bubble.text())
  return { server, thread, shownTexts, reportedTopics: () => thread.emitted('update:topic')?.flat() }
}

// The values after the description are the read, the requested topic, the first topic reported to
// the parent, and whether the reader can write. `undefined` means nothing is reported, because the
// requested topic is kept.
test.for([
  ['the reader\'s own chapter', read(3, 2), null, 2, true],
  ['the last open one if the reader\'s chapter has none', read(3, 7), null, 3, true],
  ['the first one if the reader hasn\'t started, even with all open', read(4, 0), null, 1, true],
  ['none while all are locked', read(0), null, 0, false],
  ['none if the requested one is locked', read(2), 4, 0, false],
  ['the requested one', read(3), 1, undefined, true],
] as const)('a thread opens this conversation: %s', async ([, loadedRead, topic, expectedTopic, canWrite]) => {
  const { thread, reportedTopics, server } = await openThread(loadedRead, topic)
  expect(reportedTopics()?.[0]).toBe(expectedTopic)
  expect(thread.find('[data-testid="chat-input"]').exists()).toBe(canWrite)
  // A locked conversation must not even request its messages.
  expect(server.names().filter(name => name.includes('/messages'))).toHaveLength(canWrite ? 1 : 0)
})

test('moving the reader back to an earlier chapter locks the later conversation again', async () => {
  const { server, shownTexts, reportedTopics } = await openThread(read(3), 2, { [pageCall(2)]: page(2, 1) })
  expect(shownTexts()).toHaveLength(1)
  server.rules[readCall] = read(1)
  await useSharedReadsStore().load('emma')
  await flushPromises()
  // The single reported 0 comes from the locking, since opening the allowed chapter 2 reported
  // nothing.
  expect([shownTexts(), reportedTopics()]).toEqual([[], [0]])
})

test('a chat beside its shared read opens the general conversation if all others are locked', async () => {
  fakeServer({ [readCall]: read(0), [pageCall(0)]: [] })
  const thread = mount(ReadThread, {
    props: { readId: 'emma', topic: null, pane: true }, global: { stubs: { BookCover: true } },
  })
  await flushPromises()
  expect(thread.find('[data-testid="chat-input"]').exists()).toBe(true)
})

test('older messages are added only to the conversation that requested them', async () => {
  // Both pages have 100 messages, the size of a full page, so the thread offers to load older
  // ones.
  const pages = { [pageCall(1)]: page(1, 100, 50), [pageCall(2)]: page(2, 100) }
  const { server, thread, shownTexts } = await openThread(read(3), 1, pages)
  expect(shownTexts()).toHaveLength(100)
  await thread.get('.older').trigger('click')
  // Switches conversation while the older messages of chapter 1 are still on their way. Their late
  // answer must not end up in chapter 2.
  await thread.get('[data-testid="chip-2"]').trigger('click')
  await flushPromises()
  server.call(pageCall(1, '&before=1-50')).answer(page(1, 50))
  await flushPromises()
  expect([shownTexts()[0], shownTexts().length]).toEqual(['2-0', 100])

  // A second request is possible only if the discarded answer has also ended the pending state.
  // The empty answer is shorter than a full page, so the button disappears.
  await thread.get('.older').trigger('click')
  server.call(pageCall(2, '&before=2-0')).answer([])
  await flushPromises()
  expect([shownTexts().length, thread.find('.older').exists()]).toEqual([100, false])
})

test('loading older messages neither announces them nor moves the focus out of the conversation', async () => {
  // Timeouts are faked here as well, because announcements are switched on again one second after
  // history was loaded.
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval', 'setTimeout', 'clearTimeout'] })
  const { server, thread } = await openThread(read(3), 1, { [pageCall(1)]: page(1, 100, 50) })
  // An element can take the focus only while it is part of the document.
  document.body.append(thread.element)
  const list = thread.get<HTMLElement>('[data-testid="chat-list"]')
  const liveSetting = () => list.attributes('aria-live')
  expect(liveSetting()).toBe('off')
  await vi.advanceTimersByTimeAsync(1000)
  expect(liveSetting()).toBe('polite')

  const older = thread.get<HTMLElement>('.older')
  older.element.focus()
  await older.trigger('click')
  // These 50 messages are less than a full page, so the focused button disappears. The focus must
  // then move to the list instead of being lost.
  server.call(pageCall(1, '&before=1-50')).answer(page(1, 50))
  await flushPromises()
  expect([liveSetting(), document.activeElement === list.element]).toEqual(['off', true])
})

test('when a member deletes their account, an open conversation reloads only if they wrote in it', async () => {
  // The lists of readers and stopped people are empty in `read`, so the members given here are all
  // the people the thread knows of.
  const withPeople = (...ids: string[]) => ({ ...read(3), members: ids.map(id => ({ person: { id } })) as GroupRead['members'] })
  const { server, thread, shownTexts } = await openThread(withPeople('me', 'sophie', 'bo'), 1, { [pageCall(1)]: page(1, 100, 50) })
  await thread.get('.older').trigger('click')
  server.call(pageCall(1, '&before=1-50')).answer(page(1, 50))
  await flushPromises()

  server.rules[readCall] = withPeople('me', 'sophie')
  await stream.update('emma')
  // Bo wrote nothing here, so the 50 older messages stay. A reload would have cut the list back to
  // the latest 100.
  expect(shownTexts()).toHaveLength(150)
  server.rules[readCall] = withPeople('me')
  server.rules[pageCall(1)] = []
  // Null names no particular read, so the open one checks its people too. Sophie wrote the
  // messages, so her absence causes a reload, which gets the empty page.
  await stream.update(null)
  expect(shownTexts()).toEqual([])

  // A reader who is leaving the shared read requests nothing more from it.
  await thread.setProps({ leaving: true })
  const callCount = server.calls.length
  await stream.update(null)
  expect(server.calls).toHaveLength(callCount)
})

test('without live events, new messages are requested every four seconds', async () => {
  const { server, shownTexts } = await openThread(read(3), 1, { [pageCall(1)]: page(1, 2) })
  await vi.advanceTimersByTimeAsync(4000)
  // The request asks for what follows the last loaded message. The answer repeats `1-1`, which
  // must still be shown only once.
  server.call(pageCall(1, '&after=1-1')).answer([message('1-1', 1), message('1-2', 1)])
  await flushPromises()
  expect(shownTexts()).toEqual(['1-0', '1-1', '1-2'])
})

test('earlier messages of others are still loaded after the reader has sent a message', async () => {
  const { server, thread, shownTexts } = await openThread(read(3), 1, { [pageCall(1)]: page(1, 2) })
  await thread.get('[data-testid="chat-input"]').setValue('Mine')
  await thread.get('form').trigger('submit')
  await flushPromises()
  const sendCall = server.call('POST /social/reads/emma/messages')
  // The answer keeps the id that the client sent, because that is how the saved message is matched
  // with the unsent one on screen.
  const ownMessage = { ...message((sendCall.body as ChatMessage).id, 1), body: 'Mine', mine: true }
  sendCall.answer(ownMessage)
  await flushPromises()
  expect(shownTexts()).toEqual(['1-0', '1-1', 'Mine'])

  await vi.advanceTimersByTimeAsync(4000)
  // The request still starts after `1-1`, not after the reader's own message. Otherwise a message
  // saved shortly before it would be skipped for good.
  server.call(pageCall(1, '&after=1-1')).answer([message('said before', 1), ownMessage])
  await flushPromises()
  expect(shownTexts()).toEqual(['1-0', '1-1', 'said before', 'Mine'])
})

test('sending scrolls to the new message at once, but not again when it is saved', async () => {
  const { server, thread } = await openThread(read(3), 1, { [pageCall(1)]: page(1, 100) })
  // The spy is set after the thread has opened, so the scroll of the first load isn't counted.
  const scrollTo = vi.spyOn(thread.get('[data-testid="chat-list"]').element, 'scrollTo')
  await thread.get('[data-testid="chat-input"]').setValue('Mine')
  await thread.get('form').trigger('submit')
  await flushPromises()
  expect(scrollTo).toHaveBeenCalledOnce()

  const sendCall = server.call('POST /social/reads/emma/messages')
  sendCall.answer({ ...message((sendCall.body as ChatMessage).id, 1), body: 'Mine', mine: true })
  await flushPromises()
  // The saved message was already on screen as unsent, so it doesn't count as new. The one from
  // Sophie below does, and causes the second scroll.
  expect(scrollTo).toHaveBeenCalledOnce()
  await vi.advanceTimersByTimeAsync(4000)
  server.call(pageCall(1, '&after=1-99')).answer([message('1-100', 1)])
  await flushPromises()
  expect(scrollTo).toHaveBeenCalledTimes(2)
})

test('messages that arrive in the wrong order are sorted', async () => {
  const { server, thread, shownTexts } = await openThread(read(3), 1, { [pageCall(1)]: page(1, 1) })
  const say = async (body: string, second: number) => {
    await thread.get('[data-testid="chat-input"]').setValue(body)
    await thread.get('form').trigger('submit')
    await flushPromises()
    const sendCall = server.call('POST /social/reads/emma/messages')
    const ownMessage = { ...message((sendCall.body as ChatMessage).id, 1), body, createdAt: `2025-03-03T12:00:0${second}.000Z` }
    sendCall.answer(ownMessage)
    await flushPromises()
    return ownMessage
  }
  const later = await say('Later', 2)
  const earlier = await say('Earlier', 1)
  // No time is advanced before this request: "Earlier" is a second older than the message above
  // it, which makes the thread ask for the server's order at once.
  server.call(pageCall(1, '&after=1-0')).answer([earlier, later])
  await flushPromises()
  expect(shownTexts()).toEqual(['1-0', 'Earlier', 'Later'])
})

test('a message that failed to send returns to the input, and the caret keeps its place in the new text', async () => {
  const { server, thread } = await openThread(read(3), 1, { [pageCall(1)]: [] })
  const field = thread.get<HTMLInputElement>('[data-testid="chat-input"]')
  document.body.append(thread.element)
  await field.setValue('One')
  await thread.get('form').trigger('submit')
  await field.setValue('world')
  field.element.focus()
  field.element.setSelectionRange(0, 0)
  // The sending fails after the reader has typed something else, so the returned text has to go in
  // front of it.
  server.call('POST /social/reads/emma/messages').dropConnection()
  await flushPromises()
  // The caret stood before "world". "One" and a space put four characters in front, so it moves
  // from 0 to 4.
  expect([field.element.value, field.element.selectionStart]).toEqual(['One world', 4])
})

test('a reader who has left a shared read can\'t write in its conversation', async () => {
  const { server, thread } = await openThread(read(3), 1)
  // Not found means access is lost for good, so the input goes away. A dropped connection, as in
  // the next test, can be retried.
  server.call(pageCall(1)).refuse('not_found', 404)
  await flushPromises()
  expect(thread.text()).toContain('This doesn\'t exist (any more).')
  expect(thread.find('[data-testid="chat-input"]').exists()).toBe(false)
})

test('a conversation that failed to load shows an error, and can be retried', async () => {
  const { server, thread, shownTexts } = await openThread(read(3), 1)
  server.call(pageCall(1)).dropConnection()
  await flushPromises()
  expect(thread.text()).toContain('This could not load.')
  await thread.get('.none button').trigger('click')
  server.call(pageCall(1)).answer(page(1, 1))
  await flushPromises()
  expect(shownTexts()).toEqual(['1-0'])
})

test.for([
  ['without live events', false],
  ['with live events', true],
] as const)('a conversation that failed to load is requested again %s', async ([, isLive]) => {
  // Set before mounting, so the thread starts in this mode. Even with live events, a failed load
  // must keep the polling going.
  live.value = isLive
  const { server, thread, shownTexts } = await openThread(read(3), 1)
  server.call(pageCall(1)).dropConnection()
  await flushPromises()
  // This rule answers two requests: the poll, which shows that the server responds again, and the
  // full load it triggers. The load is what finds a full page and offers older messages.
  server.rules[pageCall(1)] = page(1, 100)
  await vi.advanceTimersByTimeAsync(4000)
  await flushPromises()
  expect([shownTexts().length, thread.find('.older').exists()]).toEqual([100, true])
})

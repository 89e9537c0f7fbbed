// @vitest-environment happy-dom
import { flushPromises } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, test } from 'vitest'
import type { ChatMessage, CurrentUser, Person } from '@contract/records'
import { fakeServer } from '@/testing/fakeServer'
import { useAuthStore } from './auth'
import { readerChanged } from './events'
import { useOutgoingMessagesStore } from './outgoingMessages'

const place = { readId: 'emma', topic: 3 }
const ada = { id: 'ada' } as Person
const sendCall = 'POST /social/reads/emma/messages'

function openStore() {
  const server = fakeServer()
  const talk = useOutgoingMessagesStore()
  // Turns the outcome into a string, so that an expected failure doesn't end the test or stay
  // unhandled after `void send(...)`.
  const send = (text: string) => talk.send(place, text, ada).then(() => 'sent', () => 'failed')
  // The ids are in the order of the requests, including repeated ones, so the tests can compare
  // attempts by index.
  const sentIds = () => server.calls.map(call => (call.body as ChatMessage).id)
  return { server, talk, send, sentIds, draft: () => talk.draftOf(place) }
}
// Drafts and unconfirmed messages outlive a Pinia instance in local storage, so a new Pinia alone
// wouldn't separate the tests.
beforeEach(() => {
  localStorage.clear()
  setActivePinia(createPinia())
})

test('returns a failed message to the field, and sends it again with the same id', async () => {
  const { server, talk, send, sentIds, draft } = openStore()
  const first = send('Oh!')
  // The message is listed before the server has responded.
  expect(talk.unsent).toMatchObject([{ body: 'Oh!', topic: 3, mine: true }])
  server.call(sendCall).dropConnection()
  expect([await first, draft(), talk.unsent.length]).toEqual(['failed', 'Oh!', 0])

  talk.setDraft(place, '')
  void send('Oh!')
  await flushPromises()
  const [id, again] = sentIds()
  expect(again).toBe(id)
  talk.setDraft(place, '')
  server.call(sendCall).dropConnection()
  await flushPromises()
  void send('Something else')
  await flushPromises()
  // The id belongs to the failed text, so different text must not reuse it.
  expect(sentIds()[2]).not.toBe(id)
})

test('failed messages keep their ids and don\'t replace newer text', async () => {
  const { server, talk, send, sentIds, draft } = openStore()
  const sends = [send('One.'), send('Two.')]
  server.call(sendCall).dropConnection()
  await sends[0]
  await flushPromises()
  server.call(sendCall).refuse('internal', 500)
  await sends[1]
  expect(draft()).toBe('One. Two.')

  talk.setDraft(place, '')
  // The field now holds both failed texts and a new one. They go out as three messages, and the
  // first two are recognized by their text.
  void send('One. Two. Three.')
  talk.setDraft(place, 'New words')
  await flushPromises()
  server.call(sendCall).answer({ ...talk.unsent[0] })
  for (const _ of ['Two.', 'Three.']) {
    await flushPromises()
    server.call(sendCall).dropConnection()
  }
  await flushPromises()
  // "One." was answered, so only the two dropped messages come back, ahead of the words typed
  // meanwhile.
  expect(draft()).toBe('Two. Three. New words')
  // Requests 0 and 1 are the first attempts, 2 and 3 repeat them, and 4 is "Three.", which makes
  // five requests with three ids.
  expect(sentIds().slice(2, 4)).toEqual(sentIds().slice(0, 2))
  expect(new Set(sentIds()).size).toBe(3)
})

test.for([
  ['different text', ['One'], 'Two', 'One Two'],
  ['the same text', ['Same'], 'Same', 'Same'],
  ['two copies and no newer text', ['Same', 'Same'], '', 'Same'],
  ['text that begins with the same word', ['Yes'], 'Yes, we can', 'Yes Yes, we can'],
] as const)('failed messages return to the field before newer text, without duplicates: %s', async ([, sent, typed, draftAfterwards]) => {
  const { server, talk, send, draft } = openStore()
  const sends = sent.map(send)
  // Typed while the messages are still unanswered, so this counts as the newer text.
  talk.setDraft(place, typed)
  for (const sending of sends) {
    server.call(sendCall).dropConnection()
    await sending
    await flushPromises()
  }
  expect(draft()).toBe(draftAfterwards)
})

test('failed messages return in the order of writing, even if one was sent again', async () => {
  const { server, talk, send, sentIds, draft } = openStore()
  const fail = async () => {
    server.call(sendCall).dropConnection()
    await flushPromises()
  }
  void send('One')
  void send('Two')
  await fail()
  talk.setDraft(place, '')
  // "Two" is still unanswered here, so it fails before the second attempt of "One". Appending
  // texts in the order of failure would give "Two One".
  void send('One')
  await fail()
  await fail()
  expect(draft()).toBe('One Two')

  talk.setDraft(place, '')
  void send('Two')
  await flushPromises()
  // The requests were One, Two, One, Two, so index 3 repeats the message of index 1.
  expect(sentIds()[3]).toBe(sentIds()[1])
})

test('a message confirmed by the event stream counts as sent, even if its response is lost', async () => {
  const { server, talk, send, draft } = openStore()
  const first = send('Oh!')
  const message = { ...talk.unsent[0], groupReadId: 'emma' } as ChatMessage
  talk.confirmMessage(message)
  server.call(sendCall).dropConnection()
  expect([await first, draft()]).toEqual(['sent', ''])

  const second = send('Late')
  // Copied before the failure, since a failed message leaves `unsent`.
  const late = { ...talk.unsent[0] } as ChatMessage
  await flushPromises()
  server.call(sendCall).dropConnection()
  await second
  expect(draft()).toBe('Late')
  // The text is already back in the field, so a late confirmation has to take it out again.
  talk.confirmMessage(late)
  expect(draft()).toBe('')
})

test('clears drafts and messages when the reader changes', async () => {
  const { server, talk, send, draft } = openStore()
  talk.setDraft(place, 'A secret')
  void send('On its way')
  await readerChanged.trigger()
  expect([talk.unsent, draft()]).toEqual([[], ''])
  void send('Hello')
  await flushPromises()
  // The first request never gets a response, yet it doesn't hold up the message sent after the
  // change.
  expect(server.calls).toHaveLength(2)
})

test('restores unconfirmed messages and drafts after the app was closed', async () => {
  // A new Pinia loses everything in memory, as a restart does, while local storage stays. The same
  // reader is set again because drafts are kept per reader.
  const openAgain = () => {
    setActivePinia(createPinia())
    useAuthStore().me = { id: 'ada' } as CurrentUser
    return openStore()
  }
  const { server, talk, send, sentIds } = openAgain()
  void send('Arrived')
  server.call(sendCall).answer(talk.unsent[0])
  await flushPromises()
  void send('Oh!')
  void send('No!')
  talk.setDraft(place, 'And then')
  await flushPromises()

  const { talk: later, send: sendLater, sentIds: laterIds, draft } = openAgain()
  // "Arrived" was confirmed and stays away. The other two return to the field ahead of the draft,
  // and aren't listed as being sent.
  expect([draft(), later.unsent]).toEqual(['Oh! No! And then', []])
  later.setDraft(place, '')
  void sendLater('Oh! No!')
  await flushPromises()
  // Index 0 of the earlier requests was "Arrived", so index 1 is "Oh!".
  expect(laterIds()[0], 'the message keeps its id').toBe(sentIds()[1])

  const auth = useAuthStore()
  later.setDraft(place, 'Yes!')
  auth.me = { id: 'jonas' } as CurrentUser
  expect(draft()).toBe('')
  later.setDraft(place, 'Who?')
  auth.me = { id: 'ada' } as CurrentUser
  // "Oh!" and "No!" are still unconfirmed, so they return once more, before the saved "Yes!".
  expect(draft(), 'another reader\'s draft doesn\'t replace it').toBe('Oh! No! Yes!')
})

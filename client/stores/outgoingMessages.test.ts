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
  const send = (text: string) => talk.send(place, text, ada).then(() => 'sent', () => 'failed')
  const sentIds = () => server.calls.map(call => (call.body as ChatMessage).id)
  return { server, talk, send, sentIds, draft: () => talk.draftOf(place) }
}
beforeEach(() => {
  localStorage.clear()
  setActivePinia(createPinia())
})

test('what could not be sent stands in its field again, and is the same message when it is sent again', async () => {
  const { server, talk, send, sentIds, draft } = openStore()
  const first = send('Oh!')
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
  expect(sentIds()[2]).not.toBe(id)
})

test('several failures lose nothing, neither what was written since, and each message stays itself', async () => {
  const { server, talk, send, sentIds, draft } = openStore()
  const sends = [send('One.'), send('Two.')]
  server.call(sendCall).dropConnection()
  await sends[0]
  await flushPromises()
  server.call(sendCall).refuse('internal', 500)
  await sends[1]
  expect(draft()).toBe('One. Two.')

  talk.setDraft(place, '')
  void send('One. Two. Three.')
  talk.setDraft(place, 'New words')
  await flushPromises()
  server.call(sendCall).answer({ ...talk.unsent[0] })
  for (const _ of ['Two.', 'Three.']) {
    await flushPromises()
    server.call(sendCall).dropConnection()
  }
  await flushPromises()
  expect(draft()).toBe('Two. Three. New words')
  expect(sentIds().slice(2, 4)).toEqual(sentIds().slice(0, 2))
  expect(new Set(sentIds()).size).toBe(3)
})

test.for([
  ['what is being written stands behind it', ['One'], 'Two', 'One Two'],
  ['the same text, written again meanwhile, stands there once', ['Same'], 'Same', 'Same'],
  ['the same text, sent twice, stands there once', ['Same', 'Same'], '', 'Same'],
  ['another text that begins alike stays whole', ['Yes'], 'Yes, we can', 'Yes Yes, we can'],
] as const)('when messages come back, %s', async ([, sent, typed, draftAfterwards]) => {
  const { server, talk, send, draft } = openStore()
  const sends = sent.map(send)
  talk.setDraft(place, typed)
  for (const sending of sends) {
    server.call(sendCall).dropConnection()
    await sending
    await flushPromises()
  }
  expect(draft()).toBe(draftAfterwards)
})

test('messages come back in the order of writing, however often each was sent, and one may be taken out', async () => {
  const { server, talk, send, sentIds, draft } = openStore()
  const fail = async () => {
    server.call(sendCall).dropConnection()
    await flushPromises()
  }
  void send('One')
  void send('Two')
  await fail()
  talk.setDraft(place, '')
  void send('One')
  await fail()
  await fail()
  expect(draft()).toBe('One Two')

  talk.setDraft(place, '')
  void send('Two')
  await flushPromises()
  expect(sentIds()[3]).toBe(sentIds()[1])
})

test('a message that was heard of in another way has arrived, whatever became of its answer', async () => {
  const { server, talk, send, draft } = openStore()
  const first = send('Oh!')
  const message = { ...talk.unsent[0], groupReadId: 'emma' } as ChatMessage
  talk.confirmMessage(message)
  server.call(sendCall).dropConnection()
  expect([await first, draft()]).toEqual(['sent', ''])

  const second = send('Late')
  const late = { ...talk.unsent[0] } as ChatMessage
  await flushPromises()
  server.call(sendCall).dropConnection()
  await second
  expect(draft()).toBe('Late')
  talk.confirmMessage(late)
  expect(draft()).toBe('')
})

test('the next reader finds nothing of the former one, and can write', async () => {
  const { server, talk, send, draft } = openStore()
  talk.setDraft(place, 'A secret')
  void send('On its way')
  await readerChanged.trigger()
  expect([talk.unsent, draft()]).toEqual([[], ''])
  void send('Hello')
  await flushPromises()
  expect(server.calls).toHaveLength(2)
})

test('what the server may not have stands in its field again when the phone has closed the app', async () => {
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
  expect([draft(), later.unsent]).toEqual(['Oh! No! And then', []])
  later.setDraft(place, '')
  void sendLater('Oh! No!')
  await flushPromises()
  expect(laterIds()[0], 'the same message').toBe(sentIds()[1])

  const auth = useAuthStore()
  later.setDraft(place, 'Yes!')
  auth.me = { id: 'jonas' } as CurrentUser
  expect(draft()).toBe('')
  later.setDraft(place, 'Who?')
  auth.me = { id: 'ada' } as CurrentUser
  expect(draft(), 'also when somebody else has written there since').toBe('Oh! No! Yes!')
})

import { createEventHook } from '@vueuse/core'
import { defineStore } from 'pinia'
import { ref } from 'vue'
import type { ChatMessage, Id, Person } from '@contract/records'
import { call } from '@/core/call'
import { oneByOne } from '@/core/oneByOne'
import { randomUuid } from '@/utils/randomUuid'
import { readerChanged } from './channel'

export interface Conversation {
  readId: Id
  /** 0 is general, else a chapter or, in a club, a week. */
  topic: number
}

const keyOf = ({ readId, topic }: Conversation) => `${readId}/${topic}`

/**
 * What the reader writes to others, until the server has it: also when they leave the page meanwhile. A message keeps
 * one id from the start, so that it is one message however often and by whichever way it is told of.
 */
export const useTalkStore = defineStore('talk', () => {
  /** On their way, oldest first. */
  const unsent = ref<ChatMessage[]>([])
  /** What stands in the field of each conversation. */
  const drafts = ref<Record<string, string>>({})
  /** What came back into a field: nobody knows whether the server has it. */
  const returned = new Map<string, { id: Id, body: string }>()
  let inOrder = oneByOne()
  const stored = createEventHook<ChatMessage>()

  readerChanged.on(() => {
    unsent.value = []
    drafts.value = {}
    returned.clear()
    inOrder = oneByOne()
  })

  const draftOf = (place: Conversation) => drafts.value[keyOf(place)] ?? ''
  const write = (place: Conversation, text: string) => { drafts.value[keyOf(place)] = text }

  /** Rejects when the server doesn't take the message: then its text stands in the field again. */
  async function send(place: Conversation, body: string, author: Person) {
    const before = returned.get(keyOf(place))
    const id = before?.body === body ? before.id : randomUuid()
    const { readId, topic } = place
    unsent.value.push({ id, groupReadId: readId, topic, author, mine: true, body, createdAt: new Date().toISOString() })
    try {
      const message = await inOrder(() =>
        call('POST /social/reads/:id/messages', { params: { id: readId }, body: { id, topic, body } }))
      await stored.trigger(message)
      arrived(message)
    } catch (fault) {
      if (!unsent.value.some(message => message.id === id)) return // It has been heard of in another way.
      remove(id)
      giveBack(place, id, body)
      throw fault
    }
  }

  const remove = (id: Id) => { unsent.value = unsent.value.filter(message => message.id !== id) }

  /** Whatever is new in the field is worth more; it only joins what came back just before. */
  function giveBack(place: Conversation, id: Id, body: string) {
    const key = keyOf(place)
    const draft = draftOf(place)
    if (draft && draft !== returned.get(key)?.body) return
    const back = draft ? { id: randomUuid(), body: `${draft} ${body}` } : { id, body }
    returned.set(key, back)
    write(place, back.body)
  }

  /** The server has this message. */
  function arrived({ id, groupReadId: readId, topic }: ChatMessage) {
    remove(id)
    const place = { readId, topic }
    const before = returned.get(keyOf(place))
    if (before?.id !== id) return
    returned.delete(keyOf(place))
    if (draftOf(place) === before.body) write(place, '')
  }

  return { unsent, draftOf, write, send, arrived, onStored: stored.on }
})

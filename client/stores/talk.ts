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

/** A message in a field: nobody knows yet whether the server has it. */
interface Words extends Pick<ChatMessage, 'id' | 'body'> {
  /** How many the reader had written before. */
  earlier: number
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
  /** What came back into each field, oldest first. It stands before what has been written since. */
  const returned = new Map<string, readonly Words[]>()
  let written = 0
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

  /** The messages in a text that came back and were left as they are, and what else it says. */
  function partsOf(place: Conversation, text: string): { back: Words[], own: string } {
    const back: Words[] = []
    let own = text
    for (const words of returned.get(keyOf(place)) ?? []) {
      if (!`${own} `.startsWith(`${words.body} `)) continue
      back.push(words)
      own = own.slice(words.body.length + 1)
    }
    return { back, own }
  }

  function fill(place: Conversation, back: readonly Words[], own: string) {
    returned.set(keyOf(place), back)
    write(place, [...back.map(({ body }) => body), own].filter(Boolean).join(' '))
  }

  /** The words stand in their field again, in the order of writing. Whoever has written them twice meant them once. */
  function giveBack(place: Conversation, words: Words) {
    const { back, own } = partsOf(place, draftOf(place))
    if (back.some(({ body }) => body === words.body)) return
    fill(place, [...back, words].sort((a, b) => a.earlier - b.earlier), own.trim() === words.body ? '' : own)
  }

  /** Rejects when the server doesn't take it all: then the rest stands in the field again. */
  async function send(place: Conversation, text: string, author: Person) {
    const { back, own } = partsOf(place, text)
    returned.delete(keyOf(place))
    const messages = own ? [...back, { id: randomUuid(), body: own, earlier: written++ }] : back
    await Promise.all(messages.map(words => sendOne(place, words, author)))
  }

  async function sendOne(place: Conversation, words: Words, author: Person) {
    const { readId, topic } = place
    const { id, body } = words
    unsent.value.push({ id, body, groupReadId: readId, topic, author, mine: true, createdAt: new Date().toISOString() })
    try {
      const message = await inOrder(() =>
        call('POST /social/reads/:id/messages', { params: { id: readId }, body: { id, body, topic } }))
      await stored.trigger(message)
      arrived(message)
    } catch (fault) {
      if (!unsent.value.some(message => message.id === id)) return // It has been heard of in another way.
      remove(id)
      giveBack(place, words)
      throw fault
    }
  }

  const remove = (id: Id) => { unsent.value = unsent.value.filter(message => message.id !== id) }

  /** The server has this message. */
  function arrived({ id, groupReadId: readId, topic }: ChatMessage) {
    remove(id)
    const place = { readId, topic }
    const others = (back: readonly Words[] = []) => back.filter(words => words.id !== id)
    const { back, own } = partsOf(place, draftOf(place))
    if (others(back).length < back.length) fill(place, others(back), own)
    else returned.set(keyOf(place), others(returned.get(keyOf(place))))
  }

  return { unsent, draftOf, write, send, arrived, onStored: stored.on }
})

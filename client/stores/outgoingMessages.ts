import { createEventHook } from '@vueuse/core'
import { defineStore } from 'pinia'
import { ref, watch } from 'vue'
import type { ChatMessage, Id, Person } from '@contract/records'
import { call } from '@/core/call'
import { serialQueue } from '@/core/serialQueue'
import { readStoredJson, storedKeys, writeStoredJson } from '@/utils/browser/storage'
import { randomUuid } from '@/utils/randomUuid'
import { useAuthStore } from './auth'
import { readerChanged } from './events'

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

/** What the device keeps of a conversation: phones close an app while its reader looks something up elsewhere. */
interface KeptWords {
  place: Conversation
  /** Messages that may have arrived, and what was being written. */
  back: Words[]
  own: string
}

const keyOf = ({ readId, topic }: Conversation) => `${readId}/${topic}`

/** Friends who read together may share a device, too: each finds only their own words. */
const keptKey = (readerId: Id, place = '') => `ruvo.unsentWords.${readerId}/${place}`

/**
 * What the reader writes to others, until the server has it: also when they leave the page meanwhile. A message keeps
 * one id from the start, so that it is one message however often and by whichever way it is told of.
 */
export const useOutgoingMessagesStore = defineStore('talk', () => {
  /** On their way, oldest first. */
  const unsent = ref<(ChatMessage & Words)[]>([])
  /** What stands in the field of each conversation. */
  const drafts = ref<Record<string, string>>({})
  /** What came back into each field, oldest first. It stands before what has been written since. */
  const returned = new Map<string, readonly Words[]>()
  let written = 0
  let inOrder = serialQueue()
  const stored = createEventHook<ChatMessage>()

  const auth = useAuthStore()
  const draftOf = (place: Conversation) => drafts.value[keyOf(place)] ?? ''

  /** What the device has kept of this reader stands in its fields again. */
  function begin() {
    unsent.value = []
    drafts.value = {}
    returned.clear()
    inOrder = serialQueue()
    const keys = auth.me ? storedKeys(keptKey(auth.me.id)) : []
    for (const { place, back, own } of keys.flatMap(key => readStoredJson<KeptWords>(key) ?? [])) {
      fill(place, back, own)
      written = Math.max(written, ...back.map(({ earlier }) => earlier + 1))
    }
  }
  readerChanged.on(begin)
  watch(() => auth.me?.id, begin, { immediate: true, flush: 'sync' })

  function keep(place: Conversation) {
    if (!auth.me) return
    const { back, own } = partsOf(place, draftOf(place))
    const onTheWay = unsent.value
      .filter(({ groupReadId: readId, topic }) => keyOf({ readId, topic }) === keyOf(place))
      .map(({ id, body, earlier }) => ({ id, body, earlier }))
    const words = [...back, ...onTheWay].sort((a, b) => a.earlier - b.earlier)
    const kept: KeptWords = { place, back: words, own }
    writeStoredJson(keptKey(auth.me.id, keyOf(place)), words.length || own ? kept : null)
  }

  function setDraft(place: Conversation, text: string) {
    drafts.value[keyOf(place)] = text
    keep(place)
  }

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
    setDraft(place, [...back.map(({ body }) => body), own].filter(Boolean).join(' '))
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
    unsent.value.push({ ...words, groupReadId: readId, topic, author, mine: true, createdAt: new Date().toISOString() })
    keep(place)
    try {
      const message = await inOrder(() =>
        call('POST /social/reads/:id/messages', { params: { id: readId }, body: { id, body, topic } }))
      await stored.trigger(message)
      confirmMessage(message)
    } catch (error) {
      if (!unsent.value.some(message => message.id === id)) return // It has been heard of in another way.
      remove(id)
      giveBack(place, words)
      throw error
    }
  }

  const remove = (id: Id) => { unsent.value = unsent.value.filter(message => message.id !== id) }

  /** The server has this message. */
  function confirmMessage({ id, groupReadId: readId, topic }: ChatMessage) {
    remove(id)
    const place = { readId, topic }
    const others = (back: readonly Words[] = []) => back.filter(words => words.id !== id)
    const { back, own } = partsOf(place, draftOf(place))
    if (others(back).length < back.length) fill(place, others(back), own)
    else {
      returned.set(keyOf(place), others(returned.get(keyOf(place))))
      keep(place)
    }
  }

  return { unsent, draftOf, setDraft, send, confirmMessage, onMessageSaved: stored.on }
})

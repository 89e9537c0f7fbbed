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
interface PendingMessage extends Pick<ChatMessage, 'id' | 'body'> {
  /** How many the reader had written before. */
  earlier: number
}

/** What the device keeps of a conversation: phones close an app while its reader looks something up elsewhere. */
interface StoredConversation {
  place: Conversation
  /** Messages that may have arrived, and what was being written. */
  back: PendingMessage[]
  own: string
}

const conversationKey = ({ readId, topic }: Conversation) => `${readId}/${topic}`

/** Friends who read together may share a device, too: each finds only their own words. */
const storageKey = (readerId: Id, conversation = '') => `ruvo.unsentWords.${readerId}/${conversation}`

/**
 * What the reader writes to others, until the server has it: also when they leave the page meanwhile. A message keeps
 * one id from the start, so that it is one message however often and by whichever way it is told of.
 */
export const useOutgoingMessagesStore = defineStore('talk', () => {
  /** On their way, oldest first. */
  const unsent = ref<(ChatMessage & PendingMessage)[]>([])
  /** What stands in the field of each conversation. */
  const drafts = ref<Record<string, string>>({})
  /** What came back into each field, oldest first. It stands before what has been written since. */
  const failedMessages = new Map<string, readonly PendingMessage[]>()
  let messageCount = 0
  let enqueue = serialQueue()
  const messageSaved = createEventHook<ChatMessage>()

  const auth = useAuthStore()
  const draftOf = (conversation: Conversation) => drafts.value[conversationKey(conversation)] ?? ''

  /** What the device has kept of this reader stands in its fields again. */
  function restoreDrafts() {
    unsent.value = []
    drafts.value = {}
    failedMessages.clear()
    enqueue = serialQueue()
    const keys = auth.me ? storedKeys(storageKey(auth.me.id)) : []
    for (const { place, back, own } of keys.flatMap(key => readStoredJson<StoredConversation>(key) ?? [])) {
      setFailedMessages(place, back, own)
      messageCount = Math.max(messageCount, ...back.map(({ earlier }) => earlier + 1))
    }
  }
  readerChanged.on(restoreDrafts)
  watch(() => auth.me?.id, restoreDrafts, { immediate: true, flush: 'sync' })

  function storeConversation(conversation: Conversation) {
    if (!auth.me) return
    const { failed, newText } = splitDraft(conversation, draftOf(conversation))
    const pendingMessages = unsent.value
      .filter(({ groupReadId: readId, topic }) => conversationKey({ readId, topic }) === conversationKey(conversation))
      .map(({ id, body, earlier }) => ({ id, body, earlier }))
    const messages = [...failed, ...pendingMessages].sort((a, b) => a.earlier - b.earlier)
    const stored: StoredConversation = { place: conversation, back: messages, own: newText }
    const isEmpty = !messages.length && !newText
    writeStoredJson(storageKey(auth.me.id, conversationKey(conversation)), isEmpty ? null : stored)
  }

  function setDraft(conversation: Conversation, text: string) {
    drafts.value[conversationKey(conversation)] = text
    storeConversation(conversation)
  }

  /** The messages in a text that came back and were left as they are, and what else it says. */
  function splitDraft(conversation: Conversation, text: string): { failed: PendingMessage[], newText: string } {
    const failed: PendingMessage[] = []
    let newText = text
    for (const message of failedMessages.get(conversationKey(conversation)) ?? []) {
      if (!`${newText} `.startsWith(`${message.body} `)) continue
      failed.push(message)
      newText = newText.slice(message.body.length + 1)
    }
    return { failed, newText }
  }

  function setFailedMessages(conversation: Conversation, failed: readonly PendingMessage[], newText: string) {
    failedMessages.set(conversationKey(conversation), failed)
    setDraft(conversation, [...failed.map(({ body }) => body), newText].filter(Boolean).join(' '))
  }

  /** The words stand in their field again, in the order of writing. Whoever has written them twice meant them once. */
  function returnToDraft(conversation: Conversation, message: PendingMessage) {
    const { failed, newText } = splitDraft(conversation, draftOf(conversation))
    if (failed.some(({ body }) => body === message.body)) return
    const allFailed = [...failed, message].sort((a, b) => a.earlier - b.earlier)
    setFailedMessages(conversation, allFailed, newText.trim() === message.body ? '' : newText)
  }

  /** Rejects when the server doesn't take it all: then the rest stands in the field again. */
  async function send(conversation: Conversation, text: string, author: Person) {
    const { failed, newText } = splitDraft(conversation, text)
    failedMessages.delete(conversationKey(conversation))
    const messages = newText ? [...failed, { id: randomUuid(), body: newText, earlier: messageCount++ }] : failed
    await Promise.all(messages.map(message => sendOne(conversation, message, author)))
  }

  async function sendOne(conversation: Conversation, message: PendingMessage, author: Person) {
    const { readId, topic } = conversation
    const { id, body } = message
    const createdAt = new Date().toISOString()
    unsent.value.push({ ...message, groupReadId: readId, topic, author, mine: true, createdAt })
    storeConversation(conversation)
    try {
      const savedMessage = await enqueue(() =>
        call('POST /social/reads/:id/messages', { params: { id: readId }, body: { id, body, topic } }))
      await messageSaved.trigger(savedMessage)
      confirmMessage(savedMessage)
    } catch (error) {
      if (!unsent.value.some(other => other.id === id)) return // It has been heard of in another way.
      remove(id)
      returnToDraft(conversation, message)
      throw error
    }
  }

  const remove = (id: Id) => { unsent.value = unsent.value.filter(message => message.id !== id) }

  /** The server has this message. */
  function confirmMessage({ id, groupReadId: readId, topic }: ChatMessage) {
    remove(id)
    const conversation = { readId, topic }
    const key = conversationKey(conversation)
    const withoutMessage = (messages: readonly PendingMessage[] = []) => messages.filter(message => message.id !== id)
    const { failed, newText } = splitDraft(conversation, draftOf(conversation))
    if (withoutMessage(failed).length < failed.length) setFailedMessages(conversation, withoutMessage(failed), newText)
    else {
      failedMessages.set(key, withoutMessage(failedMessages.get(key)))
      storeConversation(conversation)
    }
  }

  return { unsent, draftOf, setDraft, send, confirmMessage, onMessageSaved: messageSaved.on }
})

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
  /** 0 is the general topic, others are chapters or, in a club, weeks. */
  topic: number
}

/** A message that the server hasn't confirmed. */
interface PendingMessage extends Pick<ChatMessage, 'id' | 'body'> {
  /** The number of messages that the reader had written before, for sorting. */
  earlier: number
}

/** The unsent text of a conversation. It is stored because phones may close an app in the background. */
interface StoredConversation {
  place: Conversation
  /** Messages that aren't confirmed, followed by `own`, the text that was being written. */
  back: PendingMessage[]
  own: string
}

const conversationKey = ({ readId, topic }: Conversation) => `${readId}/${topic}`

const inOrderOfWriting = (a: PendingMessage, b: PendingMessage) => a.earlier - b.earlier

/** The key contains the reader's id, since several readers may share a device. */
const storageKey = (readerId: Id, conversation = '') => `ruvo.unsentWords.${readerId}/${conversation}`

/**
 * Messages that the server hasn't confirmed, and drafts. Both survive leaving the page. Each message keeps its id, so
 * that it appears only once even if it is sent again or also arrives through the event stream.
 */
export const useOutgoingMessagesStore = defineStore('talk', () => {
  /** Messages that are being sent, oldest first. */
  const unsent = ref<(ChatMessage & PendingMessage)[]>([])
  /** The text in the input field of each conversation. */
  const drafts = ref<Record<string, string>>({})
  /** Failed messages that were returned to each input field, oldest first. They come before any newer text. */
  const failedMessages = new Map<string, readonly PendingMessage[]>()
  let messageCount = 0
  let enqueue = serialQueue()
  const messageSaved = createEventHook<ChatMessage>()

  const auth = useAuthStore()
  const draftOf = (conversation: Conversation) => drafts.value[conversationKey(conversation)] ?? ''

  /** Restores the reader's stored drafts and unsent messages to the input fields. */
  function restoreInputFields() {
    unsent.value = []
    drafts.value = {}
    failedMessages.clear()
    enqueue = serialQueue()
    const keys = auth.me ? storedKeys(storageKey(auth.me.id)) : []
    const storedConversations = keys.flatMap(key => readStoredJson<StoredConversation>(key) ?? [])
    for (const { place: conversation, back: unsentMessages, own: newText } of storedConversations) {
      setFailedMessages(conversation, unsentMessages, newText)
      messageCount = Math.max(messageCount, ...unsentMessages.map(({ earlier: messagesBefore }) => messagesBefore + 1))
    }
  }
  readerChanged.on(restoreInputFields)
  watch(() => auth.me?.id, restoreInputFields, { immediate: true, flush: 'sync' })

  function storeConversation(conversation: Conversation) {
    if (!auth.me) return
    const { failed, newText } = splitDraft(conversation, draftOf(conversation))
    const key = conversationKey(conversation)
    const pendingMessages = unsent.value
      .filter(({ groupReadId: readId, topic }) => conversationKey({ readId, topic }) === key)
      .map(({ id, body, earlier }) => ({ id, body, earlier }))
    const messages = [...failed, ...pendingMessages].sort(inOrderOfWriting)
    const stored: StoredConversation = { place: conversation, back: messages, own: newText }
    const isEmpty = !messages.length && !newText
    writeStoredJson(storageKey(auth.me.id, key), isEmpty ? null : stored)
  }

  function setDraft(conversation: Conversation, text: string) {
    drafts.value[conversationKey(conversation)] = text
    storeConversation(conversation)
  }

  /** Splits a text into failed messages that the reader hasn't edited, and the rest. */
  function splitDraft(conversation: Conversation, text: string): { failed: PendingMessage[], newText: string } {
    const failed: PendingMessage[] = []
    let remainingText = text
    for (const message of failedMessages.get(conversationKey(conversation)) ?? []) {
      const isUnedited = remainingText === message.body || remainingText.startsWith(`${message.body} `)
      if (!isUnedited) continue
      failed.push(message)
      remainingText = remainingText.slice(message.body.length + 1)
    }
    return { failed, newText: remainingText }
  }

  function setFailedMessages(conversation: Conversation, failed: readonly PendingMessage[], newText: string) {
    failedMessages.set(conversationKey(conversation), failed)
    setDraft(conversation, [...failed.map(({ body }) => body), newText].filter(Boolean).join(' '))
  }

  /** Returns a failed message to the input field, in the original order. The same text isn't added twice. */
  function returnToDraft(conversation: Conversation, message: PendingMessage) {
    const { failed, newText } = splitDraft(conversation, draftOf(conversation))
    if (failed.some(({ body }) => body === message.body)) return
    const allFailed = [...failed, message].sort(inOrderOfWriting)
    setFailedMessages(conversation, allFailed, newText.trim() === message.body ? '' : newText)
  }

  /** Sends the text. Rejects if a message fails, which is then returned to the input field. */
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
      const wasConfirmedByStream = !unsent.value.some(other => other.id === id)
      if (wasConfirmedByStream) return
      remove(id)
      returnToDraft(conversation, message)
      throw error
    }
  }

  const remove = (id: Id) => { unsent.value = unsent.value.filter(message => message.id !== id) }

  /** Removes a message from the unsent ones and from the draft, because the server has received it. */
  function confirmMessage({ id, groupReadId: readId, topic }: ChatMessage) {
    remove(id)
    const conversation = { readId, topic }
    const isOtherMessage = (message: PendingMessage) => message.id !== id
    const { failed, newText } = splitDraft(conversation, draftOf(conversation))
    const isInDraft = !failed.every(isOtherMessage)
    if (isInDraft) {
      setFailedMessages(conversation, failed.filter(isOtherMessage), newText)
      return
    }
    const key = conversationKey(conversation)
    failedMessages.set(key, (failedMessages.get(key) ?? []).filter(isOtherMessage))
    storeConversation(conversation)
  }

  return { unsent, draftOf, setDraft, send, confirmMessage, onMessageSaved: messageSaved.on }
})

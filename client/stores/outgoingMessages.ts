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

/** Separates failed messages and newer text in an input field. */
const separator = ' '

/** The key contains the reader's id, since several readers may share a device. */
const storageKey = (readerId: Id, conversation = '') => `ruvo.unsentWords.${readerId}/${conversation}`

const readConversations = (readerId: Id) => storedKeys(storageKey(readerId))
  .flatMap(key => readStoredJson<StoredConversation>(key) ?? [])
  .map(({ place, back, own }) => ({ conversation: place, unsentMessages: back, newText: own }))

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
  /** The value of `earlier` for the next message. */
  let nextMessageNumber = 0
  let enqueue = serialQueue()
  const messageSaved = createEventHook<ChatMessage>()

  const auth = useAuthStore()
  const draftOf = (conversation: Conversation) => drafts.value[conversationKey(conversation)] ?? ''

  /** Replaces all messages and drafts by those that are stored for the reader. Unsent messages become drafts again. */
  function restoreDrafts() {
    unsent.value = []
    drafts.value = {}
    failedMessages.clear()
    enqueue = serialQueue()
    if (!auth.me) return
    for (const { conversation, unsentMessages, newText } of readConversations(auth.me.id)) {
      setFailedMessages(conversation, unsentMessages, newText)
      for (const { earlier: messageNumber } of unsentMessages) {
        nextMessageNumber = Math.max(nextMessageNumber, messageNumber + 1)
      }
    }
  }
  readerChanged.on(restoreDrafts)
  watch(() => auth.me?.id, restoreDrafts, { immediate: true, flush: 'sync' })

  function storeConversation(conversation: Conversation) {
    if (!auth.me) return
    const { failedMessagesInDraft, newText } = separateFailedMessages(conversation, draftOf(conversation))
    const unsentMessages = [...failedMessagesInDraft, ...pendingMessagesIn(conversation)].sort(inOrderOfWriting)
    const isEmpty = !unsentMessages.length && !newText
    const stored: StoredConversation = { place: conversation, back: unsentMessages, own: newText }
    writeStoredJson(storageKey(auth.me.id, conversationKey(conversation)), isEmpty ? null : stored)
  }

  function pendingMessagesIn(conversation: Conversation): PendingMessage[] {
    return unsent.value
      .filter(({ groupReadId, topic }) => groupReadId === conversation.readId && topic === conversation.topic)
      .map(({ id, body, earlier }) => ({ id, body, earlier }))
  }

  function setDraft(conversation: Conversation, text: string) {
    drafts.value[conversationKey(conversation)] = text
    storeConversation(conversation)
  }

  /** Splits a draft into the failed messages at its beginning that the reader hasn't edited, and the rest. */
  function separateFailedMessages(conversation: Conversation, draft: string) {
    const failedMessagesInDraft: PendingMessage[] = []
    let remainingText = draft
    for (const message of failedMessages.get(conversationKey(conversation)) ?? []) {
      const startsWithMessage = `${remainingText}${separator}`.startsWith(`${message.body}${separator}`)
      if (!startsWithMessage) continue
      failedMessagesInDraft.push(message)
      remainingText = remainingText.slice(message.body.length + separator.length)
    }
    return { failedMessagesInDraft, newText: remainingText }
  }

  function setFailedMessages(conversation: Conversation, failed: readonly PendingMessage[], newText: string) {
    failedMessages.set(conversationKey(conversation), failed)
    setDraft(conversation, [...failed.map(({ body }) => body), newText].filter(Boolean).join(separator))
  }

  /** Returns a failed message to the input field, in the original order. The same text isn't added twice. */
  function returnToDraft(conversation: Conversation, message: PendingMessage) {
    const { failedMessagesInDraft, newText } = separateFailedMessages(conversation, draftOf(conversation))
    const isInDraft = failedMessagesInDraft.some(({ body }) => body === message.body)
    if (isInDraft) return
    const allFailed = [...failedMessagesInDraft, message].sort(inOrderOfWriting)
    setFailedMessages(conversation, allFailed, newText.trim() === message.body ? '' : newText)
  }

  /** Sends the text. Rejects if a message fails, which is then returned to the input field. */
  async function send(conversation: Conversation, text: string, author: Person) {
    const { failedMessagesInDraft, newText } = separateFailedMessages(conversation, text)
    failedMessages.delete(conversationKey(conversation))
    const messages = [...failedMessagesInDraft]
    if (newText) messages.push({ id: randomUuid(), body: newText, earlier: nextMessageNumber++ })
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
      removeUnsent(id)
      returnToDraft(conversation, message)
      throw error
    }
  }

  const removeUnsent = (id: Id) => { unsent.value = unsent.value.filter(message => message.id !== id) }

  /** Removes a message from the unsent ones and from the draft, because the server has received it. */
  function confirmMessage({ id, groupReadId: readId, topic }: ChatMessage) {
    removeUnsent(id)
    const conversation = { readId, topic }
    const withoutMessage = (messages: readonly PendingMessage[]) => messages.filter(message => message.id !== id)
    const { failedMessagesInDraft, newText } = separateFailedMessages(conversation, draftOf(conversation))
    const isUneditedInDraft = failedMessagesInDraft.some(message => message.id === id)
    if (isUneditedInDraft) {
      setFailedMessages(conversation, withoutMessage(failedMessagesInDraft), newText)
      return
    }
    // If the reader has edited the failed message, its text is now a new message and stays in the draft.
    const key = conversationKey(conversation)
    failedMessages.set(key, withoutMessage(failedMessages.get(key) ?? []))
    storeConversation(conversation)
  }

  return { unsent, draftOf, setDraft, send, confirmMessage, onMessageSaved: messageSaved.on }
})

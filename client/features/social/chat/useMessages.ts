import { refAutoReset, useIntervalFn } from '@vueuse/core'
import { computed, ref, shallowRef, watch, type Ref } from 'vue'
import type { ChatMessage, GroupRead, Id } from '@contract/records'
import { isNotFound } from '@/core/api'
import { call } from '@/core/call'
import { latestOnly } from '@/core/latest'
import { useLiveStream } from '@/core/liveStream'
import { ignoreApiError } from '@/core/logErrors'
import { useOutgoingMessagesStore } from '@/stores/outgoingMessages'
import { useSharedReadsStore } from '@/stores/sharedReads'
import { useSocialStore } from '@/stores/social'

const messagesPerPage = 100
/** Time between requests while live events may be incomplete. */
const pollIntervalMs = 4000
/** Timeout of these requests. The next request starts only after the previous one has ended. */
const timeoutMs = 10_000

interface ThreadScroll {
  scrollToEnd: (behavior: 'smooth' | 'instant') => Promise<void>
  /** Keeps the visible messages in place while older ones are added above them. */
  keepScrollWhile: (addMessages: () => void) => Promise<void>
}

/** Messages of a conversation, oldest first. Empty while no topic is chosen. */
export function useMessages(
  readId: Id, topic: Readonly<Ref<number | null | undefined>>, scroll: ThreadScroll, isLeaving: () => boolean,
) {
  const social = useSocialStore()
  const outgoing = useOutgoingMessagesStore()
  const groupReads = useSharedReadsStore()
  const refreshRead = () => groupReads.load(readId).catch(ignoreApiError)

  const savedMessages = shallowRef<ChatMessage[]>([])
  /** Newest message up to which there are no gaps. Later ones may have arrived before others. */
  let caughtUpTo: Id | undefined
  const loading = ref(true)
  const failed = ref(false)
  /** Whether the reader may no longer see the conversation, for example after leaving it. Retrying is pointless. */
  const gone = ref(false)
  const mayHaveOlder = ref(false)
  /** Whether older messages were just added. Screen readers must not announce them all. */
  const hasLoadedHistory = refAutoReset(false, 1000)

  const isSaved = ({ id }: ChatMessage) => savedMessages.value.some(message => message.id === id)
  const isInThread = (message: ChatMessage) => message.groupReadId === readId && message.topic === topic.value
  const unsent = computed(() => outgoing.unsent.filter(message => isInThread(message) && !isSaved(message)))
  const messages = computed(() => [...savedMessages.value, ...unsent.value])

  const fetchMessages = (range: { before?: Id, after?: Id } = {}, options?: { timeoutMs: number }) =>
    call('GET /social/reads/:id/messages', {
      params: { id: readId }, query: { topic: topic.value ?? 0, ...range }, ...options,
    })

  const startCall = latestOnly()
  /** Whether a message arrived during `load`, whose response may lack it. */
  let mayLackMessages = false
  /** Whether the last request failed. Messages may be missing then, even if live events work again. */
  const needsRetry = ref(false)

  async function load() {
    const isNewest = startCall()
    const hasTopic = topic.value !== null
    loading.value = hasTopic
    failed.value = gone.value = false
    mayLackMessages = false
    if (!hasTopic) return
    try {
      const latestMessages = await fetchMessages()
      if (!isNewest()) return
      showLatestPage(latestMessages)
    } catch (error) {
      if (!isNewest()) return
      handleLoadError(error)
    }
    loading.value = false
    await scroll.scrollToEnd('instant')
    if (mayLackMessages) await catchUp()
    const needsReadRefresh = !groupReads.reads[readId] || isTopicMarkedUnread()
    if (needsReadRefresh) await refreshRead()
  }
  watch(topic, load)

  function showLatestPage(latestMessages: ChatMessage[]) {
    hasLoadedHistory.value = latestMessages.length > 0
    savedMessages.value = latestMessages
    caughtUpTo = latestMessages.at(-1)?.id
    needsRetry.value = false
    latestMessages.forEach(outgoing.confirmMessage)
    mayHaveOlder.value = latestMessages.length >= messagesPerPage
  }

  function handleLoadError(error: unknown) {
    savedMessages.value = []
    caughtUpTo = undefined
    mayHaveOlder.value = false
    failed.value = true
    gone.value = isNotFound(error)
    needsRetry.value = !gone.value
    if (!gone.value) social.error(error)
  }

  /** Whether the cached read still counts messages of this conversation as unread. */
  const isTopicMarkedUnread = () => groupReads.reads[readId]?.conversations
    .some(conversation => conversation.topic === topic.value && conversation.unread > 0)

  /** Replaces the saved messages, and scrolls to the end if any is new on this screen. */
  function updateMessages(updatedMessages: ChatMessage[]) {
    const newMessages = updatedMessages.filter(message => !isSaved(message))
    const isShownAsUnsent = ({ id }: ChatMessage) => unsent.value.some(message => message.id === id)
    const hasUnseenMessage = newMessages.some(message => !isShownAsUnsent(message))
    savedMessages.value = updatedMessages
    newMessages.forEach(outgoing.confirmMessage)
    if (hasUnseenMessage) void scroll.scrollToEnd('smooth')
  }

  /** Adds a single message from a live event or from a sent draft. */
  function addMessage(message: ChatMessage) {
    if (!isInThread(message) || isSaved(message)) return
    if (loading.value) {
      mayLackMessages = true
      return
    }
    const lastMessage = savedMessages.value.at(-1)
    updateMessages([...savedMessages.value, message])
    // Simultaneous messages may arrive in the wrong order.
    const needsServerOrder = lastMessage && lastMessage.createdAt > message.createdAt
    if (needsServerOrder) void catchUp()
  }
  outgoing.onMessageSaved(addMessage)

  async function catchUp(): Promise<void> {
    if (loading.value) {
      mayLackMessages = true
      return
    }
    if (topic.value === null) return
    const [topicAtStart, caughtUpToAtStart] = [topic.value, caughtUpTo]
    const newMessages = await fetchMessages({ after: caughtUpTo }, { timeoutMs }).catch(ignoreApiError)
    const isSameTopic = topic.value === topicAtStart
    if (isSameTopic) needsRetry.value = !newMessages && !gone.value
    if (!newMessages) return

    const canRetryFailedLoad = failed.value
    if (canRetryFailedLoad) return load()
    const isOutdated = !isSameTopic || loading.value
    if (isOutdated || !newMessages.length) return
    const hasOtherCallCaughtUp = caughtUpTo !== caughtUpToAtStart
    if (hasOtherCallCaughtUp) return catchUp()
    insertMissingMessages(newMessages)
  }

  /** Inserts messages after `caughtUpTo`. Messages that are already shown move to their right place. */
  function insertMissingMessages(newMessages: ChatMessage[]) {
    const isOther = ({ id }: ChatMessage) => !newMessages.some(message => message.id === id)
    const insertAt = savedMessages.value.findIndex(({ id }) => id === caughtUpTo) + 1
    const messagesBefore = savedMessages.value.slice(0, insertAt).filter(isOther)
    const messagesAfter = savedMessages.value.slice(insertAt).filter(isOther)
    caughtUpTo = newMessages.at(-1)?.id
    updateMessages([...messagesBefore, ...newMessages, ...messagesAfter])
  }

  async function handleLiveMessage(message: ChatMessage) {
    if (message.groupReadId !== readId) return
    if (isInThread(message)) {
      addMessage(message)
      await markAsSeen(message)
    }
    await refreshRead()
  }

  const markAsSeen = ({ id: messageId, topic }: ChatMessage) =>
    call('POST /social/reads/:id/seen', { params: { id: readId }, body: { topic, messageId } }).catch(ignoreApiError)

  /** Reloads the messages if an author was blocked or deleted their account, or if the reader has left elsewhere. */
  async function handleReadUpdate(changedReadId: Id | null) {
    const isAboutOtherRead = changedReadId && changedReadId !== readId
    if (isLeaving() || isAboutOtherRead) return
    const previousPeople = peopleIn(groupReads.reads[readId])
    await refreshRead()
    const people = peopleIn(groupReads.reads[readId])
    const hasLostAccess = previousPeople.length > 0 && !people.length
    const hasLeft = (id: Id) => previousPeople.includes(id) && !people.includes(id)
    const hasAuthorLeft = savedMessages.value.some(({ author }) => hasLeft(author.id))
    if (hasLostAccess || hasAuthorLeft) await load()
  }

  const { live } = useLiveStream({ ready: catchUp, message: handleLiveMessage, update: handleReadUpdate })
  usePolling(catchUp, () => !live.value || needsRetry.value)

  let isLoadingOlder = false
  async function loadOlder() {
    const [requestedTopic, oldestMessage] = [topic.value, savedMessages.value[0]]
    if (!oldestMessage || isLoadingOlder) return
    isLoadingOlder = true
    const olderMessages = await fetchMessages({ before: oldestMessage.id }).catch(ignoreApiError)
    isLoadingOlder = false
    // Another conversation may be open now, or this one may have been reloaded.
    const isUnchanged = topic.value === requestedTopic && savedMessages.value[0]?.id === oldestMessage.id
    if (!olderMessages || !isUnchanged) return
    mayHaveOlder.value = olderMessages.length >= messagesPerPage
    hasLoadedHistory.value = true
    await scroll.keepScrollWhile(() => { savedMessages.value = [...olderMessages, ...savedMessages.value] })
  }

  return { messages, unsent, loading, failed, gone, mayHaveOlder, hasLoadedHistory, load, loadOlder }
}

/** Requests new messages while the page is visible. On a hidden page they would wrongly count as read. */
function usePolling(requestMessages: () => Promise<void>, isNeeded: () => boolean) {
  let isPending = false
  async function poll() {
    // If the server doesn't respond, repeated requests would use up the browser's connections.
    if (document.hidden || isPending) return
    isPending = true
    await requestMessages().finally(() => { isPending = false })
  }
  const { pause, resume } = useIntervalFn(poll, pollIntervalMs, { immediate: false })
  watch(isNeeded, needed => needed ? resume() : pause(), { immediate: true })
}

/** People whose messages are shown, including those who have finished or stopped. */
function peopleIn(read: GroupRead | undefined): Id[] {
  if (!read) return []
  const { members, card: { readers, stopped } } = read
  const activePeople = [...members, ...readers].map(({ person }) => person)
  return [...activePeople, ...stopped].map(({ id }) => id)
}

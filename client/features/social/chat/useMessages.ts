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

const pageLength = 100
/** Milliseconds between requests while live events may be incomplete. */
const askEvery = 4000
/** Timeout of these requests, since the next one waits for the answer. */
const timeoutMs = 10_000

interface Place {
  /** Scrolls to the end of the conversation. */
  scrollToEnd: (smooth: boolean) => Promise<void>
  /** Keeps the visible messages in place while older ones are added above them. */
  keepScrollWhile: (grow: () => void) => Promise<void>
}

/** Messages of a conversation, oldest first. Empty while no topic is chosen. */
export function useMessages(
  readId: Id, topic: Readonly<Ref<number | null | undefined>>, place: Place, isLeaving: () => boolean,
) {
  const social = useSocialStore()
  const talk = useOutgoingMessagesStore()
  const groupReads = useSharedReadsStore()
  const refreshRead = () => groupReads.load(readId).catch(ignoreApiError)

  /** Messages saved by the server. */
  const stored = shallowRef<ChatMessage[]>([])
  /** Newest message up to which there are no gaps. Later ones may have arrived before others. */
  let completeTo: Id | undefined
  const loading = ref(true)
  const failed = ref(false)
  /** The conversation doesn't exist for the reader, who may have left it. Retrying is pointless. */
  const gone = ref(false)
  const mayHaveOlder = ref(false)
  /** Older messages were just added. Screen readers must not announce them all. */
  const hasLoadedHistory = refAutoReset(false, 1000)

  const isKnown = ({ id }: ChatMessage) => stored.value.some(message => message.id === id)
  const isHere = (message: ChatMessage) => message.groupReadId === readId && message.topic === topic.value
  const unsent = computed(() => talk.unsent.filter(message => isHere(message) && !isKnown(message)))
  const messages = computed(() => [...stored.value, ...unsent.value])

  const fetchMessages = (query: { before?: Id, after?: Id } = {}, waiting?: { timeoutMs: number }) =>
    call('GET /social/reads/:id/messages', {
      params: { id: readId }, query: { topic: topic.value ?? 0, ...query }, ...waiting,
    })

  const startCall = latestOnly()
  /** A message arrived during a request, so the answer may lack it. */
  let mayLackMessages = false
  /** The last request failed, so messages may be missing even if live events work again. */
  const mayBeBehind = ref(false)

  async function load() {
    const isNewest = startCall()
    loading.value = topic.value !== null
    failed.value = gone.value = false
    mayLackMessages = false
    if (!loading.value) return
    try {
      const page = await fetchMessages()
      if (!isNewest()) return
      hasLoadedHistory.value = page.length > 0
      stored.value = page
      completeTo = page.at(-1)?.id
      mayBeBehind.value = false
      page.forEach(talk.confirmMessage)
      mayHaveOlder.value = page.length >= pageLength
    } catch (error) {
      if (!isNewest()) return
      stored.value = []
      completeTo = undefined
      mayHaveOlder.value = false
      failed.value = true
      gone.value = isNotFound(error)
      mayBeBehind.value = !gone.value
      if (!gone.value) social.error(error)
    }
    loading.value = false
    await place.scrollToEnd(false)
    if (mayLackMessages) await catchUp()
    if (!groupReads.reads[readId] || wasUnread()) await refreshRead()
  }
  watch(topic, load)

  const wasUnread = () => groupReads.reads[readId]?.conversations
    .some(conversation => conversation.topic === topic.value && conversation.unread > 0)

  /** Shows messages, and scrolls to the end if any is new on this screen. */
  function show(next: ChatMessage[]) {
    const news = next.filter(message => !isKnown(message))
    const isUnseen = news.some(({ id }) => unsent.value.every(own => own.id !== id))
    stored.value = next
    news.forEach(talk.confirmMessage)
    if (isUnseen) void place.scrollToEnd(true)
  }

  /** Adds a single message from a live event or from a sent draft. */
  function addMessage(message: ChatMessage) {
    if (!isHere(message) || isKnown(message)) return
    mayLackMessages = loading.value
    if (mayLackMessages) return
    const last = stored.value.at(-1)
    show([...stored.value, message])
    // Simultaneous messages may arrive in the wrong order.
    if (last && last.createdAt > message.createdAt) void catchUp()
  }
  talk.onMessageSaved(addMessage)

  /** Loads the messages after `completeTo`. Those that have arrived already move to their right place. */
  async function catchUp(): Promise<void> {
    mayLackMessages = loading.value
    if (mayLackMessages || topic.value === null) return
    const [askedTopic, from] = [topic.value, completeTo]
    const news = await fetchMessages({ after: from }, { timeoutMs }).catch(ignoreApiError)
    if (topic.value === askedTopic) mayBeBehind.value = !news && !gone.value
    // There is a connection again, so load the page that failed.
    if (news && failed.value) return load()
    if (!news?.length || topic.value !== askedTopic || loading.value) return
    if (completeTo !== from) return catchUp()

    const edge = stored.value.findIndex(({ id }) => id === from) + 1
    const isOther = ({ id }: ChatMessage) => !news.some(message => message.id === id)
    completeTo = news.at(-1)?.id
    show([...stored.value.slice(0, edge).filter(isOther), ...news, ...stored.value.slice(edge).filter(isOther)])
  }

  async function handleLiveMessage(message: ChatMessage) {
    if (message.groupReadId !== readId) return
    if (isHere(message)) {
      addMessage(message)
      const body = { topic: message.topic, messageId: message.id }
      await call('POST /social/reads/:id/seen', { params: { id: readId }, body }).catch(ignoreApiError)
    }
    await refreshRead()
  }

  /** Reloads the messages if one of their authors has left or was blocked, or if the reader has left elsewhere. */
  async function update(changedId: Id | null) {
    if (isLeaving() || (changedId && changedId !== readId)) return
    const before = peopleIn(groupReads.reads[readId])
    await refreshRead()
    const now = peopleIn(groupReads.reads[readId])
    const isMissing = (id: Id) => before.includes(id) && !now.includes(id)
    const hasLeft = before.length > 0 && !now.length
    if (hasLeft || stored.value.some(({ author }) => isMissing(author.id))) await load()
  }

  const { live } = useLiveStream({ ready: catchUp, message: handleLiveMessage, update })
  let isAsking = false
  /** Requests new messages while the page is visible. On a hidden page they would wrongly count as read. */
  async function ifSeen() {
    // Without an answer, repeated requests would use up the browser's connections.
    if (document.hidden || isAsking) return
    isAsking = true
    await catchUp().finally(() => { isAsking = false })
  }
  const { pause, resume } = useIntervalFn(ifSeen, askEvery, { immediate: false })
  watch(() => live.value && !mayBeBehind.value, isTold => isTold ? pause() : resume(), { immediate: true })

  let isLoadingOlder = false
  async function loadOlder() {
    const [askedTopic, oldest] = [topic.value, stored.value[0]]
    if (!oldest || isLoadingOlder) return
    isLoadingOlder = true
    const older = await fetchMessages({ before: oldest.id }).catch(ignoreApiError)
    isLoadingOlder = false
    // Another conversation may be open now, or this one may have been reloaded.
    if (!older || topic.value !== askedTopic || stored.value[0]?.id !== oldest.id) return
    mayHaveOlder.value = older.length >= pageLength
    hasLoadedHistory.value = true
    await place.keepScrollWhile(() => { stored.value = [...older, ...stored.value] })
  }

  return { messages, unsent, loading, failed, gone, mayHaveOlder, hasLoadedHistory, load, loadOlder }
}

/** People whose messages are shown, including those who have finished or stopped. */
function peopleIn(read: GroupRead | undefined): Id[] {
  if (!read) return []
  const { members, card: { readers, stopped } } = read
  return [...[...members, ...readers].map(({ person }) => person), ...stopped].map(({ id }) => id)
}

import { createEventHook, useEventListener } from '@vueuse/core'
import { onBeforeMount, onUnmounted, readonly, ref } from 'vue'
import type { ChatMessage, Id, LiveUpdate } from '@contract/records'
import { parseEventStream } from '@/utils/browser/eventStream'
import { authHeaders, credentialsMode, getApiBase, serverResponded, sessionExpired } from './api'
import { stopSharingPendingLoads } from './launchLoads'

// The server reports the activity of friends in an event stream. Only home and the social pages subscribe to it,
// because a browser allows only six connections to a server for all its windows together.

export interface StreamHandlers {
  /** Called when the stream is connected. Events before that were missed. */
  ready?: () => void
  message?: (message: ChatMessage) => void
  /** Called with the id of the shared read that has changed, or null for other changes and after each connection. */
  update?: (groupReadId: Id | null) => void
}

/** Maximum number of windows with a stream. The browser's other two connections are left for requests. */
const maxStreamsPerBrowser = 4
const firstRetryDelayMs = 1000
const maxRetryDelayMs = 15_000
/** Connections that last this long reset the backoff. Shorter ones don't, since each reconnect refetches everything. */
const stableAfterMs = 15_000
/** The server sends at least a keep-alive every 20 seconds, so a longer silence means that the connection has died. */
const maxSilenceMs = 45_000

const subscribers = new Set<StreamHandlers>()
const streamRefreshNeeded = createEventHook<void>()
const otherDeviceChanged = createEventHook<void>()
const live = ref(false)
let connection: AbortController | null = null
let failedAttempts = 0
/** Whether the stream broke while the window was visible. Hidden windows refetch by themselves when shown again. */
let hasMissedEvents = false
let retryTimer: ReturnType<typeof setTimeout> | undefined

/** Subscribes to possible changes of data that every page shows. */
export const onStreamRefresh = streamRefreshNeeded.on

/** Fires when the reader has changed something on another device, or may have while the connection was lost. */
export const onOtherDeviceChange = otherDeviceChanged.on

/** Subscribes a component to live events while it is mounted. */
export function useLiveStream(handlers: StreamHandlers) {
  // Subscribe before the previous page unsubscribes, so that the connection stays open between them.
  onBeforeMount(() => {
    subscribers.add(handlers)
    reconnectNow()
  })
  onUnmounted(() => {
    subscribers.delete(handlers)
    if (subscribers.size === 0) closeStream()
  })
  useEventListener(window, 'online', reconnectNow)
  // A visible window reconnects without waiting for the backoff.
  useEventListener(document, 'visibilitychange', () => document.hidden ? closeStream() : reconnectNow())

  return { live: readonly(live) }
}

/** Resets the backoff and connects without delay. */
function reconnectNow() {
  failedAttempts = 0
  void connectStream()
}

/** Keeps one event stream open while there are subscribers and the page is visible, and reconnects when it drops. */
export async function connectStream() {
  if (connection || subscribers.size === 0 || document.hidden) return
  clearTimeout(retryTimer)
  const thisConnection = new AbortController()
  connection = thisConnection
  const startedAt = Date.now()
  try {
    await withStreamSlot(async () => {
      for await (const { event, data } of receiveEvents(thisConnection)) {
        stopSharingPendingLoads()
        dispatchStreamEvent(event, data)
      }
    })
  } finally {
    const wasClosedOnPurpose = connection !== thisConnection
    if (!wasClosedOnPurpose) {
      closeStream()
      hasMissedEvents = true
      const wasStable = Date.now() - startedAt >= stableAfterMs
      if (wasStable) failedAttempts = 0
      scheduleReconnect()
    }
  }
}

function scheduleReconnect() {
  const delayMs = Math.min(maxRetryDelayMs, firstRetryDelayMs * 2 ** failedAttempts)
  failedAttempts++
  retryTimer = setTimeout(connectStream, delayMs)
}

export function closeStream() {
  clearTimeout(retryTimer)
  connection?.abort()
  connection = null
  hasMissedEvents = false
  live.value = false
}

/** Receives events unless enough windows already do. The others retry later, as after a lost connection. */
async function withStreamSlot(receive: () => Promise<void>) {
  const locks = navigator.locks as LockManager | null | undefined // Browsers offer locks only over HTTPS.
  if (!locks) return receive()
  for (let slot = 0; slot < maxStreamsPerBrowser; slot++) {
    const hadSlot = await locks.request(`ruvo.stream.${slot}`, { ifAvailable: true }, async lock => {
      if (lock) await receive()
      return lock !== null
    })
    if (hadSlot) return
  }
}

/** Yields the events of one connection until it ends, fails or falls silent. */
async function* receiveEvents(abortController: AbortController) {
  const { signal } = abortController
  const nullIfLost = <Result>(data: Promise<Result>) => {
    const silenceTimeout = setTimeout(() => abortController.abort(), maxSilenceMs)
    return data.catch(() => null).finally(() => clearTimeout(silenceTimeout))
  }
  const response = await nullIfLost(fetch(`${getApiBase()}/api/social/stream`, {
    headers: { Accept: 'text/event-stream', ...authHeaders() },
    credentials: credentialsMode(),
    cache: 'no-store',
    signal,
  }))
  if (response?.status === 401) void sessionExpired.trigger()
  if (!response?.ok || !response.body) return

  const reader = response.body.getReader()
  const decoder = new TextDecoder()
  let buffer = ''
  while (true) {
    const chunk = await nullIfLost(reader.read())
    if (!chunk?.value || signal.aborted) return
    const { events, rest } = parseEventStream(buffer + decoder.decode(chunk.value, { stream: true }))
    buffer = rest
    yield* events
  }
}

/** Subscribers loaded their data before the stream was connected, so they may have missed changes. */
function announceConnection() {
  void serverResponded.trigger()
  live.value = true
  const anySharedRead = null
  for (const { ready, update } of subscribers) {
    ready?.()
    update?.(anySharedRead)
  }
  if (hasMissedEvents) void otherDeviceChanged.trigger()
  hasMissedEvents = false
  void streamRefreshNeeded.trigger()
}

function dispatchStreamEvent(event: string, data: string) {
  if (event === 'ready') return announceConnection()
  const record = parseJson(data)
  if (record === undefined) return
  if (event === 'message') announceMessage(record as ChatMessage)
  else if (event === 'update') announceSocialUpdate(record as LiveUpdate | null)
  else if (event === 'changed') void otherDeviceChanged.trigger()
}

function announceMessage(chatMessage: ChatMessage) {
  for (const { message } of subscribers) message?.(chatMessage)
}

function announceSocialUpdate(liveUpdate: LiveUpdate | null) {
  for (const { update } of subscribers) update?.(liveUpdate?.groupReadId ?? null)
  void streamRefreshNeeded.trigger()
}

function parseJson(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    return undefined
  }
}

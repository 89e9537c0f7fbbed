import { createEventHook, useEventListener } from '@vueuse/core'
import { onBeforeMount, onUnmounted, readonly, ref } from 'vue'
import type { ChatMessage, Id, LiveUpdate } from '@contract/records'
import { parseEventStream } from '@/utils/browser/eventStream'
import { authHeaders, credentialsMode, getApiBase, serverResponded, sessionExpired } from './api'
import { forgetLaunchLoads } from './launchLoads'

// What friends do reaches the app over one long answer of the server, as long as a page listens: home, and those of
// friends. No other does, since a browser has only six connections to a server for all its windows together.

export interface StreamHandlers {
  /** Events flow from now on; whatever happened before was missed. */
  ready?: () => void
  message?: (message: ChatMessage) => void
  /** Something changed, in one shared read or (null) elsewhere; before events began to flow, something may have. */
  update?: (groupReadId: Id | null) => void
}

/** So many windows may hold one. The others ask now and then, and find a connection free when they do. */
const maxStreamsPerBrowser = 4
const maxRetryDelayMs = 15_000
/** With each new connection all is asked anew: one that breaks sooner leaves the next one as long to wait as before. */
const stableAfterMs = 15_000
/** The server says something every 20 seconds, if only that it is there. A connection may die without a word. */
const maxSilenceMs = 45_000

const subscribers = new Set<StreamHandlers>()
const refreshNeeded = createEventHook<void>()
const otherDeviceChanged = createEventHook<void>()
const live = ref(false)
let connection: AbortController | null = null
let failedAttempts = 0
/** Events were missed by somebody who was looking. Whoever comes back to a window has it load anew by itself. */
let hasMissedEvents = false
let retryTimer: ReturnType<typeof setTimeout> | undefined

/** Calls whenever something may have changed that the app shows on every page. */
export const onStreamRefresh = refreshNeeded.on

/** Calls when the reader has changed something on another device, or may have while the connection was lost. */
export const onOtherDeviceChange = otherDeviceChanged.on

/** Lets a component hear of live events while it is mounted. */
export function useLiveStream(handlers: StreamHandlers) {
  // Before the page that it replaces has left: so the connection goes on from one to the next.
  onBeforeMount(() => {
    subscribers.add(handlers)
    reconnectNow()
  })
  onUnmounted(() => {
    subscribers.delete(handlers)
    if (subscribers.size === 0) closeStream()
  })
  useEventListener(window, 'online', reconnectNow)
  // Whoever looks again has the connection back at once.
  useEventListener(document, 'visibilitychange', () => document.hidden ? closeStream() : reconnectNow())

  return { live: readonly(live) }
}

/** The device or its reader is back: no reason to wait any longer. */
function reconnectNow() {
  failedAttempts = 0
  void connectStream()
}

/** Keeps one connection while anybody listens and looks, and comes back when it ends. */
export async function connectStream() {
  if (connection || subscribers.size === 0 || document.hidden) return
  clearTimeout(retryTimer)
  const thisConnection = connection = new AbortController()
  const startedAt = Date.now()
  try {
    await withStreamSlot(async () => {
      for await (const { event, data } of receiveEvents(thisConnection)) dispatchStreamEvent(event, data)
    })
  } finally {
    if (connection === thisConnection) {
      closeStream()
      hasMissedEvents = true
      if (Date.now() - startedAt >= stableAfterMs) failedAttempts = 0
      retryTimer = setTimeout(connectStream, Math.min(maxRetryDelayMs, 1000 * 2 ** failedAttempts++))
    }
  }
}

export function closeStream() {
  clearTimeout(retryTimer)
  connection?.abort()
  connection = null
  hasMissedEvents = false
  live.value = false
}

/** Listens unless enough windows do. Whoever is left out tries again, as after a lost connection. */
async function withStreamSlot(receive: () => Promise<void>) {
  const locks = navigator.locks as LockManager | null | undefined // Browsers have them only at safe addresses.
  if (!locks) return receive()
  for (let slot = 0; slot < maxStreamsPerBrowser; slot++) {
    const hadSlot = await locks.request(`ruvo.stream.${slot}`, { ifAvailable: true }, async lock => {
      if (lock) await receive()
      return lock !== null
    })
    if (hadSlot) return
  }
}

/** The events of one connection, until it ends in whichever way. */
async function* receiveEvents(abortion: AbortController) {
  const { signal } = abortion
  const untilSilent = <Result>(next: Promise<Result>) => {
    const timeout = setTimeout(() => abortion.abort(), maxSilenceMs)
    return next.catch(() => null).finally(() => clearTimeout(timeout))
  }
  const response = await untilSilent(fetch(`${getApiBase()}/api/social/stream`, {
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
    const chunk = await untilSilent(reader.read())
    if (!chunk?.value || signal.aborted) return
    const { events, rest } = parseEventStream(buffer + decoder.decode(chunk.value, { stream: true }))
    buffer = rest
    yield* events
  }
}

function dispatchStreamEvent(event: string, data: string) {
  forgetLaunchLoads()
  if (event === 'ready') {
    void serverResponded.trigger()
    live.value = true
    // All of them have asked before, and nobody has told them what happened since.
    for (const { ready, update } of subscribers) {
      ready?.()
      update?.(null)
    }
    if (hasMissedEvents) void otherDeviceChanged.trigger()
    hasMissedEvents = false
    void refreshNeeded.trigger()
    return
  }

  const record = parseJson(data)
  if (record === undefined) return
  if (event === 'message') {
    for (const { message } of subscribers) message?.(record as ChatMessage)
  } else if (event === 'update') {
    const groupReadId = (record as LiveUpdate | null)?.groupReadId ?? null
    for (const { update } of subscribers) update?.(groupReadId)
    void refreshNeeded.trigger()
  } else if (event === 'changed') {
    void otherDeviceChanged.trigger()
  }
}

function parseJson(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    return undefined
  }
}

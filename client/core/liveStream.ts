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
const streamsOfBrowser = 4
const longestWait = 15_000
/** With each new connection all is asked anew: one that breaks sooner leaves the next one as long to wait as before. */
const steadyAfter = 15_000
/** The server says something every 20 seconds, if only that it is there. A connection may die without a word. */
const longestSilence = 45_000

const subscribers = new Set<StreamHandlers>()
const refresh = createEventHook<void>()
const changed = createEventHook<void>()
const live = ref(false)
let connection: AbortController | null = null
let attempt = 0
/** Events were missed by somebody who was looking. Whoever comes back to a window has it load anew by itself. */
let lost = false
let retry: ReturnType<typeof setTimeout> | undefined

/** Calls whenever something may have changed that the app shows on every page. */
export const onStreamRefresh = refresh.on

/** Calls when the reader has changed something on another device, or may have while the connection was lost. */
export const onOtherDeviceChange = changed.on

/** Lets a component hear of live events while it is mounted. */
export function useLiveStream(handlers: StreamHandlers) {
  // Before the page that it replaces has left: so the connection goes on from one to the next.
  onBeforeMount(() => {
    subscribers.add(handlers)
    connectAnew()
  })
  onUnmounted(() => {
    subscribers.delete(handlers)
    if (subscribers.size === 0) closeStream()
  })
  useEventListener(window, 'online', connectAnew)
  // Whoever looks again has the connection back at once.
  useEventListener(document, 'visibilitychange', () => document.hidden ? closeStream() : connectAnew())

  return { live: readonly(live) }
}

/** The device or its reader is back: no reason to wait any longer. */
function connectAnew() {
  attempt = 0
  void connectStream()
}

/** Keeps one connection while anybody listens and looks, and comes back when it ends. */
export async function connectStream() {
  if (connection || subscribers.size === 0 || document.hidden) return
  clearTimeout(retry)
  const own = connection = new AbortController()
  const begin = Date.now()
  try {
    await whileOthersCanLoad(async () => {
      for await (const { event, data } of receiveEvents(own)) dispatchStreamEvent(event, data)
    })
  } finally {
    if (connection === own) {
      closeStream()
      lost = true
      if (Date.now() - begin >= steadyAfter) attempt = 0
      retry = setTimeout(connectStream, Math.min(longestWait, 1000 * 2 ** attempt++))
    }
  }
}

export function closeStream() {
  clearTimeout(retry)
  connection?.abort()
  connection = null
  lost = false
  live.value = false
}

/** Listens unless enough windows do. Whoever is left out tries again, as after a lost connection. */
async function whileOthersCanLoad(listen: () => Promise<void>) {
  const locks = navigator.locks as LockManager | null | undefined // Browsers have them only at safe addresses.
  if (!locks) return listen()
  for (let place = 0; place < streamsOfBrowser; place++) {
    const listened = await locks.request(`ruvo.stream.${place}`, { ifAvailable: true }, async free => {
      if (free) await listen()
      return free !== null
    })
    if (listened) return
  }
}

/** The events of one connection, until it ends in whichever way. */
async function* receiveEvents(own: AbortController) {
  const { signal } = own
  const unlessSilent = <Heard>(next: Promise<Heard>) => {
    const silence = setTimeout(() => own.abort(), longestSilence)
    return next.catch(() => null).finally(() => clearTimeout(silence))
  }
  const response = await unlessSilent(fetch(`${getApiBase()}/api/social/stream`, {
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
    const chunk = await unlessSilent(reader.read())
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
    if (lost) void changed.trigger()
    lost = false
    void refresh.trigger()
    return
  }

  const record = parseJson(data)
  if (record === undefined) return
  if (event === 'message') {
    for (const { message } of subscribers) message?.(record as ChatMessage)
  } else if (event === 'update') {
    const groupReadId = (record as LiveUpdate | null)?.groupReadId ?? null
    for (const { update } of subscribers) update?.(groupReadId)
    void refresh.trigger()
  } else if (event === 'changed') {
    void changed.trigger()
  }
}

function parseJson(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    return undefined
  }
}

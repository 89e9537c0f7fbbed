import { createEventHook } from '@vueuse/core'

/** Every failed call to the server. Screens show the text of its code. */
export class ApiError extends Error {
  override name = 'ApiError'

  constructor(
    /** The answer's status; 0 when none arrived. */
    readonly status: number,
    /** The server's code, `offline` when it gave no answer itself, `unknown` when the answer has none. */
    readonly code: string,
    /** The request field that the server names as wrong. */
    readonly field?: string,
  ) {
    super(`${status} ${code}`)
  }
}

/** There is no such thing, or no longer. */
export const isNotFound = (error: unknown) => error instanceof ApiError && error.code === 'not_found'

/** Nobody knows whether the server has done what it was asked: the answer, or the question, got lost. */
export const isNetworkError = (error: unknown) => error instanceof ApiError && error.code === 'offline'

let apiBase = ''
let nativeClient = false
let sessionToken: string | null = null

export const setApiBase = (base: string) => { apiBase = base.replace(/\/$/, '') }
export const getApiBase = () => apiBase
export const setNativeClient = (native: boolean) => { nativeClient = native }
export const setSessionToken = (token: string | null | undefined) => { sessionToken = token ?? null }

export function authHeaders(): Record<string, string> {
  return {
    ...(sessionToken && { Authorization: `Bearer ${sessionToken}` }),
    ...(nativeClient && { 'X-Ruvo-Client': 'native' }),
  }
}

/** The phone app is known by its token; a browser by its cookie, which must also travel to an API on another host. */
export function credentialsMode(): RequestCredentials {
  if (nativeClient) return 'omit'
  return apiBase ? 'include' : 'same-origin'
}

/** The server has answered, whatever it said. */
export const serverResponded = createEventHook<void>()

/** A call got no answer. */
export const networkFailed = createEventHook<void>()

/** The server could not say now what it was asked, though there is such a thing. */
export const serverFailed = createEventHook<void>()

/** The device has a connection again. What was asked over the former one may never be answered. */
export const onlineAgain = createEventHook<void>()

/** The server has taken a change. */
export const changeSaved = createEventHook<void>()

/** The server no longer knows who is calling. */
export const sessionExpired = createEventHook<void>()

let reader = 0

/** Another reader sits down: whatever was asked for the former one is never answered. */
export const abandonPendingCalls = () => { reader++ }

/** Settles only while the same reader is there, so that neither answers nor roll-backs touch the next one's screen. */
function forThisReader<Answer>(request: Promise<Answer>): Promise<Answer> {
  const asking = reader
  return new Promise((resolve, reject) => {
    request.then(
      answer => { if (reader === asking) resolve(answer) },
      error => { if (reader === asking) reject(error) },
    )
  })
}

/** In a tunnel a connection dies without a word, and a page would wait on when there has long been another. */
const defaultTimeoutMs = 30_000

/** For what keeps the server busy, such as thousands of books. */
export const longTimeoutMs = 600_000

/** A big answer may take its time on a slow line. Whatever says nothing for so long in its middle has broken off. */
const longestSilence = 10_000

export interface ApiOptions {
  method?: string
  /** Sent as JSON unless absent; `0`, `false` and `''` are bodies too. */
  body?: unknown
  /** How long the server may take to begin its answer, in milliseconds. Then the call fails as one without any. */
  timeoutMs?: number
  /** Settles also when the reader has changed: for calls that belong to nobody, or check for themselves. */
  survivesSignOut?: boolean
}

/** One JSON call to the server. Yields nothing for an answer without a body. */
export function apiRequest<Answer = unknown>(path: string, { survivesSignOut, ...options }: ApiOptions = {}) {
  const request = requestJson<Answer>(path, options)
  return survivesSignOut ? request : forThisReader(request)
}

function requestJson<Answer>(path: string, { method = 'GET', body, timeoutMs }: ApiOptions) {
  const hasBody = body !== undefined
  return send(path, {
    method,
    headers: { Accept: 'application/json', ...(hasBody && { 'Content-Type': 'application/json' }) },
    body: hasBody ? JSON.stringify(body) : undefined,
    timeoutMs,
  }, received => {
    if (received.status === 204) return undefined as Answer
    return readJson(received) as Answer | null ?? unanswered()
  })
}

/** Downloads a file from the server, which has no pages to give away. */
export function apiBlob(path: string): Promise<Blob> {
  return forThisReader(send(path, { method: 'GET', timeoutMs: longTimeoutMs }, ({ type, chunks }) =>
    type.startsWith('text/html') ? unanswered() : new Blob(chunks, { type })))
}

/** The address of a picture whose path the server gave. */
export function apiAssetUrl(path: string | null | undefined): string | null {
  if (!path) return null
  return path.startsWith('/api/') ? apiBase + path : path
}

interface Sending {
  method: string
  headers?: Record<string, string>
  body?: string
  timeoutMs?: number
}

/** An answer that is there to its end. */
interface Received {
  status: number
  ok: boolean
  /** What the body is said to be. */
  type: string
  chunks: Uint8Array<ArrayBuffer>[]
}

/** Something in between may answer in the server's place, such as the login page of a hotspot: that is no answer. */
async function send<Answer>(
  path: string, { headers, timeoutMs = defaultTimeoutMs, ...init }: Sending, read: (received: Received) => Answer,
): Promise<Answer> {
  // A photo may take its time on a slow line, at a kilobyte a second.
  const longest = timeoutMs + (init.body?.length ?? 0)
  const received = await reach(`${apiBase}/api${path}`, {
    ...init,
    headers: { ...headers, 'X-Ruvo': '1', ...authHeaders() },
    credentials: credentialsMode(),
    // A browser that may keep answers lets a question wait for an equal one, also when that one's line is dead.
    cache: 'no-store',
  }, longest)

  if (!received.ok) {
    if (init.method === 'GET' && (received.status === 429 || received.status >= 500)) void serverFailed.trigger()
    refuse(received)
  }
  const answer = read(received)
  void serverResponded.trigger()
  if (init.method !== 'GET') void changeSaved.trigger()
  return answer
}

/** When the newest of all questions that got an answer was asked. */
let answeredUpTo = -Infinity

/** Whoever only asks needn't wait on a line that has died; a change might be made twice. */
async function reach(url: string, init: RequestInit, timeoutMs: number, isLastTry = false): Promise<Received> {
  const asked = performance.now()
  const limit = new AbortController()
  let timer = setTimeout(() => limit.abort(), timeoutMs)
  const waitOn = () => {
    clearTimeout(timer)
    timer = setTimeout(() => limit.abort(), longestSilence)
  }
  let isAskedAnew = false
  const { off } = onlineAgain.on(() => {
    if (init.method !== 'GET') return
    isAskedAnew = true
    limit.abort()
  })
  try {
    const response = await fetch(url, { ...init, signal: limit.signal })
    answeredUpTo = Math.max(answeredUpTo, asked)
    const { status, ok, headers } = response
    return { status, ok, type: headers.get('Content-Type') ?? '', chunks: await readToEnd(response, waitOn) }
  } catch {
    if (isAskedAnew) return reach(url, init, timeoutMs)
    // Only its own connection had died: those who asked later were answered, so there is a line.
    const isOvertaken = limit.signal.aborted && asked < answeredUpTo
    return isOvertaken && init.method === 'GET' && !isLastTry ? reach(url, init, timeoutMs, true) : unanswered()
  } finally {
    clearTimeout(timer)
    off()
  }
}

/** Calls `waitOn` whenever more is to come. */
async function readToEnd({ body }: Response, waitOn: () => void): Promise<Received['chunks']> {
  const chunks: Received['chunks'] = []
  const reader = body?.getReader()
  while (reader) {
    waitOn()
    const { done, value } = await reader.read()
    if (done) break
    chunks.push(value)
  }
  return chunks
}

function refuse(received: Received): never {
  const { status } = received
  const refusal = readJson(received) as { code?: string, field?: string } | null
  if (!refusal?.code) {
    // So a proxy tells that it doesn't reach the server, and others that they let nobody through.
    if (status > 500) unanswered(status)
    throw new ApiError(status, 'unknown')
  }
  void serverResponded.trigger()
  if (refusal.code === 'unauthorized') void sessionExpired.trigger()
  throw new ApiError(status, refusal.code, refusal.field)
}

function unanswered(status = 0): never {
  void networkFailed.trigger()
  throw new ApiError(status, 'offline')
}

/** Null when it is no JSON. */
function readJson({ chunks }: Received): unknown {
  const decoder = new TextDecoder()
  const texts = chunks.map(chunk => decoder.decode(chunk, { stream: true }))
  try {
    return JSON.parse(texts.join('') + decoder.decode())
  } catch {
    return null
  }
}

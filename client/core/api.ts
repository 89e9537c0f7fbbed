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

let readerChanges = 0

/** Another reader sits down: whatever was asked for the former one is never answered. */
export const abandonPendingCalls = () => { readerChanges++ }

/** Settles only while the same reader is there, so that neither answers nor roll-backs touch the next one's screen. */
function settleForSameReader<Result>(request: Promise<Result>): Promise<Result> {
  const changesAtStart = readerChanges
  return new Promise((resolve, reject) => {
    request.then(
      result => { if (readerChanges === changesAtStart) resolve(result) },
      error => { if (readerChanges === changesAtStart) reject(error) },
    )
  })
}

/** In a tunnel a connection dies without a word, and a page would wait on when there has long been another. */
const defaultTimeoutMs = 30_000

/** For what keeps the server busy, such as thousands of books. */
export const longTimeoutMs = 600_000

/** A big answer may take its time on a slow line. Whatever says nothing for so long in its middle has broken off. */
const maxSilenceMs = 10_000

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
export function apiRequest<Result = unknown>(path: string, { survivesSignOut, ...options }: ApiOptions = {}) {
  const request = requestJson<Result>(path, options)
  return survivesSignOut ? request : settleForSameReader(request)
}

function requestJson<Result>(path: string, { method = 'GET', body, timeoutMs }: ApiOptions) {
  const hasBody = body !== undefined
  return send(path, {
    method,
    headers: { Accept: 'application/json', ...(hasBody && { 'Content-Type': 'application/json' }) },
    body: hasBody ? JSON.stringify(body) : undefined,
    timeoutMs,
  }, response => {
    if (response.status === 204) return undefined as Result
    const json = parseJson(response) as Result | null
    return json ?? throwNetworkError()
  })
}

/** Downloads a file from the server, which has no pages to give away. */
export function apiBlob(path: string): Promise<Blob> {
  return settleForSameReader(send(path, { method: 'GET', timeoutMs: longTimeoutMs }, ({ type, chunks }) =>
    type.startsWith('text/html') ? throwNetworkError() : new Blob(chunks, { type })))
}

/** The address of a picture whose path the server gave. */
export function apiAssetUrl(path: string | null | undefined): string | null {
  if (!path) return null
  return path.startsWith('/api/') ? apiBase + path : path
}

interface RequestOptions {
  method: string
  headers?: Record<string, string>
  body?: string
  timeoutMs?: number
}

/** An answer that is there to its end. */
interface CompleteResponse {
  status: number
  ok: boolean
  /** What the body is said to be. */
  type: string
  chunks: Uint8Array<ArrayBuffer>[]
}

/** Something in between may answer in the server's place, such as the login page of a hotspot: that is no answer. */
async function send<Result>(
  path: string,
  { headers, timeoutMs = defaultTimeoutMs, ...init }: RequestOptions,
  read: (response: CompleteResponse) => Result,
): Promise<Result> {
  // A photo may take its time on a slow line, at a kilobyte a second.
  const uploadTimeoutMs = timeoutMs + (init.body?.length ?? 0)
  const response = await fetchWithRetry(`${apiBase}/api${path}`, {
    ...init,
    headers: { ...headers, 'X-Ruvo': '1', ...authHeaders() },
    credentials: credentialsMode(),
    // A browser that may keep answers lets a question wait for an equal one, also when that one's line is dead.
    cache: 'no-store',
  }, uploadTimeoutMs)

  if (!response.ok) {
    const isServerFault = response.status === 429 || response.status >= 500
    if (isServerFault && init.method === 'GET') void serverFailed.trigger()
    throwApiError(response)
  }
  const result = read(response)
  void serverResponded.trigger()
  if (init.method !== 'GET') void changeSaved.trigger()
  return result
}

/** When the newest of all questions that got an answer was asked. */
let lastAnsweredStart = -Infinity

/** Whoever only asks needn't wait on a line that has died; a change might be made twice. */
async function fetchWithRetry(
  url: string, init: RequestInit, timeoutMs: number, isLastTry = false,
): Promise<CompleteResponse> {
  const isRepeatable = init.method === 'GET'
  const startedAt = performance.now()
  const abortion = new AbortController()
  let timeout = setTimeout(() => abortion.abort(), timeoutMs)
  const restartTimeout = () => {
    clearTimeout(timeout)
    timeout = setTimeout(() => abortion.abort(), maxSilenceMs)
  }
  let isOnlineAgain = false
  const { off } = onlineAgain.on(() => {
    if (!isRepeatable) return
    isOnlineAgain = true
    abortion.abort()
  })
  try {
    const response = await fetch(url, { ...init, signal: abortion.signal })
    lastAnsweredStart = Math.max(lastAnsweredStart, startedAt)
    const { status, ok, headers } = response
    return { status, ok, type: headers.get('Content-Type') ?? '', chunks: await readBody(response, restartTimeout) }
  } catch {
    if (isOnlineAgain) return fetchWithRetry(url, init, timeoutMs)
    // A response to a later request shows that the device is online, and only this connection has died.
    const isOvertaken = abortion.signal.aborted && startedAt < lastAnsweredStart
    if (isOvertaken && isRepeatable && !isLastTry) return fetchWithRetry(url, init, timeoutMs, true)
    return throwNetworkError()
  } finally {
    clearTimeout(timeout)
    off()
  }
}

/** Calls `beforeChunk` each time before it waits for the next chunk. */
async function readBody({ body }: Response, beforeChunk: () => void): Promise<CompleteResponse['chunks']> {
  const chunks: CompleteResponse['chunks'] = []
  const bodyReader = body?.getReader()
  while (bodyReader) {
    beforeChunk()
    const { done, value } = await bodyReader.read()
    if (done) break
    chunks.push(value)
  }
  return chunks
}

function throwApiError(response: CompleteResponse): never {
  const { status } = response
  const failure = parseJson(response) as { code?: string, field?: string } | null
  if (!failure?.code) {
    // So a proxy tells that it doesn't reach the server, and others that they let nobody through.
    if (status > 500) throwNetworkError(status)
    throw new ApiError(status, 'unknown')
  }
  void serverResponded.trigger()
  if (failure.code === 'unauthorized') void sessionExpired.trigger()
  throw new ApiError(status, failure.code, failure.field)
}

function throwNetworkError(status = 0): never {
  void networkFailed.trigger()
  throw new ApiError(status, 'offline')
}

/** Null when it is no JSON. */
function parseJson({ chunks }: CompleteResponse): unknown {
  const decoder = new TextDecoder()
  const texts = chunks.map(chunk => decoder.decode(chunk, { stream: true }))
  try {
    return JSON.parse(texts.join('') + decoder.decode())
  } catch {
    return null
  }
}

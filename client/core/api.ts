import { createEventHook } from '@vueuse/core'

/** A failed call to the server. Screens show the translated message for its code. */
export class ApiError extends Error {
  override name = 'ApiError'

  constructor(
    /** HTTP status, or 0 if no response arrived. */
    readonly status: number,
    /** The server's error code, `offline` if the server itself didn't respond, or `unknown` if it sent no code. */
    readonly code: string,
    /** The request field that the server rejected. */
    readonly field?: string,
  ) {
    super(`${status} ${code}`)
  }
}

/** Whether the requested record doesn't exist, or no longer does. */
export const isNotFound = (error: unknown) => error instanceof ApiError && error.code === 'not_found'

/** Whether the request or its response got lost. The server may have applied the change all the same. */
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

/** The phone app signs in with its token. Browsers use a cookie, which must also be sent to an API on another host. */
export function credentialsMode(): RequestCredentials {
  if (nativeClient) return 'omit'
  return apiBase ? 'include' : 'same-origin'
}

/** Fires when the server itself has responded, even with an error. */
export const serverResponded = createEventHook<void>()

/** Fires when a call gets no response from the server. */
export const networkFailed = createEventHook<void>()

/** Fires when a GET request fails for a passing reason: the server is overloaded, limits requests or has a fault. */
export const serverFailed = createEventHook<void>()

/** Fires when the device is online again. Requests on the old connection may never get a response. */
export const onlineAgain = createEventHook<void>()

/** Fires when the server has saved a change. */
export const changeSaved = createEventHook<void>()

/** Fires when the server no longer accepts the sign-in session. */
export const sessionExpired = createEventHook<void>()

let readerChanges = 0

/** Leaves the promises of all pending calls unsettled, because the reader has changed. */
export const abandonPendingCalls = () => { readerChanges++ }

/** Settles only if the reader is still the same, so that no response or rollback reaches the next reader's screen. */
function settleForSameReader<Result>(request: Promise<Result>): Promise<Result> {
  const changesAtStart = readerChanges
  const isSameReader = () => readerChanges === changesAtStart
  return new Promise((resolve, reject) => {
    request.then(
      result => { if (isSameReader()) resolve(result) },
      error => { if (isSameReader()) reject(error) },
    )
  })
}

/** Connections can die unnoticed, for example in a tunnel. Without a timeout, pages would wait for them forever. */
const defaultTimeoutMs = 30_000

/** Timeout for requests that keep the server busy, such as exports of thousands of books. */
export const longTimeoutMs = 600_000

/** Slowest upload speed at which requests with large bodies, such as photos, don't time out. */
const minUploadBytesPerMs = 1

/** Large responses are slow on a bad connection, but a pause of this length means that the connection has died. */
const maxSilenceMs = 10_000

export interface ApiOptions {
  method?: string
  /** Sent as JSON unless it is undefined. `0`, `false` and `''` are sent, too. */
  body?: unknown
  /** Time until the response must begin. After that, the call fails as `offline`. */
  timeoutMs?: number
  /** Settles the call even if the reader has changed, for callers that check this themselves or don't care. */
  survivesSignOut?: boolean
}

/** Sends a JSON request. Resolves to undefined if the response has no body. */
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
    const json = parseJsonBody(response) as Result | null
    return json ?? throwNetworkError()
  })
}

/** Downloads a file. The server has no HTML files, so an HTML response comes from something else, such as a hotspot. */
export function apiBlob(path: string): Promise<Blob> {
  return settleForSameReader(send(path, { method: 'GET', timeoutMs: longTimeoutMs }, ({ type, chunks }) =>
    type.startsWith('text/html') ? throwNetworkError() : new Blob(chunks, { type })))
}

/** Returns the full URL of an image whose path came from the server. */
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

/** A response whose body has arrived completely. */
interface CompleteResponse {
  status: number
  ok: boolean
  /** The `Content-Type` header. */
  type: string
  chunks: Uint8Array<ArrayBuffer>[]
}

/** Treats responses from anything but the server, such as the login page of a hotspot, as network errors. */
async function send<Result>(
  path: string,
  { headers, timeoutMs = defaultTimeoutMs, ...init }: RequestOptions,
  read: (response: CompleteResponse) => Result,
): Promise<Result> {
  const maxUploadMs = (init.body?.length ?? 0) / minUploadBytesPerMs
  const response = await fetchWithRetry(`${apiBase}/api${path}`, {
    ...init,
    headers: { ...headers, 'X-Ruvo': '1', ...authHeaders() },
    credentials: credentialsMode(),
    // With caching, browsers make a request wait for an identical pending one, even if that one's connection is dead.
    cache: 'no-store',
  }, timeoutMs + maxUploadMs)

  if (!response.ok) {
    const isTemporaryFailure = response.status === 429 || response.status >= 500
    if (isTemporaryFailure && init.method === 'GET') void serverFailed.trigger()
    throwApiError(response)
  }
  const result = read(response)
  void serverResponded.trigger()
  if (init.method !== 'GET') void changeSaved.trigger()
  return result
}

/** Start time of the latest request that has got a response. */
let latestAnsweredRequestAt = -Infinity

/** Retries GET requests whose connection has died. Retrying other requests might apply a change twice. */
async function fetchWithRetry(
  url: string, init: RequestInit, timeoutMs: number, isLastTry = false,
): Promise<CompleteResponse> {
  const isRepeatable = init.method === 'GET'
  const startedAt = performance.now()
  const abortController = new AbortController()
  const [abortAfter, clearTimer] = abortTimer(abortController)
  abortAfter(timeoutMs)
  let wasAbortedToRetry = false
  const { off: stopListening } = onlineAgain.on(() => {
    if (!isRepeatable) return
    wasAbortedToRetry = true
    abortController.abort()
  })
  try {
    const response = await fetch(url, { ...init, signal: abortController.signal })
    latestAnsweredRequestAt = Math.max(latestAnsweredRequestAt, startedAt)
    const chunks = await readBody(response, () => abortAfter(maxSilenceMs))
    return { status: response.status, ok: response.ok, type: response.headers.get('Content-Type') ?? '', chunks }
  } catch {
    if (wasAbortedToRetry) return fetchWithRetry(url, init, timeoutMs)
    // A response to a later request shows that the device is online, and only this connection has died.
    const hasTimedOut = abortController.signal.aborted
    const hasOnlyThisConnectionDied = hasTimedOut && startedAt < latestAnsweredRequestAt
    const mayRetry = isRepeatable && !isLastTry
    if (hasOnlyThisConnectionDied && mayRetry) return fetchWithRetry(url, init, timeoutMs, true)
    return throwNetworkError()
  } finally {
    clearTimer()
    stopListening()
  }
}

function abortTimer(abortController: AbortController) {
  let timer: ReturnType<typeof setTimeout> | undefined
  const clearTimer = () => clearTimeout(timer)
  function abortAfter(ms: number) {
    clearTimer()
    timer = setTimeout(() => abortController.abort(), ms)
  }
  return [abortAfter, clearTimer] as const
}

/** Calls `beforeChunk` each time before it waits for the next chunk. */
async function readBody({ body }: Response, beforeChunk: () => void): Promise<CompleteResponse['chunks']> {
  if (!body) return []
  const chunks: CompleteResponse['chunks'] = []
  const bodyReader = body.getReader()
  while (true) {
    beforeChunk()
    const { done, value } = await bodyReader.read()
    if (done) return chunks
    chunks.push(value)
  }
}

function throwApiError(response: CompleteResponse): never {
  const { status } = response
  const failure = parseJsonBody(response) as { code?: string, field?: string } | null
  if (!failure?.code) {
    // Proxies respond without an error code if they can't reach the server, and hotspots if they require a login.
    const isFromProxyOrHotspot = status > 500
    if (isFromProxyOrHotspot) throwNetworkError(status)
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

/** Returns null if the body isn't valid JSON. */
function parseJsonBody({ chunks }: CompleteResponse): unknown {
  const decoder = new TextDecoder()
  const texts = chunks.map(chunk => decoder.decode(chunk, { stream: true }))
  try {
    return JSON.parse(texts.join('') + decoder.decode())
  } catch {
    return null
  }
}

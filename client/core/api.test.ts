/*
 * Runs the API client against a mocked `fetch` and checks the requests it sends and the results or
 * errors that callers get. Answers are queued before the call that consumes them, because the
 * client invokes `fetch` synchronously. Tests about lost connections use a `fetch` or a body
 * stream that hangs until the client aborts its signal, mostly on fake timers. The client's
 * settings and event hooks live at module level, so tests must undo what they change.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import {
  networkFailed, apiAssetUrl, apiBlob, apiRequest, changeSaved, onlineAgain, serverResponded, setApiBase,
  setNativeClient,
  setSessionToken, sessionExpired,
} from './api'

const fetch = vi.fn<typeof globalThis.fetch>()

beforeEach(() => vi.stubGlobal('fetch', fetch))
afterEach(() => {
  setApiBase('')
  setNativeClient(false)
  setSessionToken(null)
})

/**
 * A response body can be read only once, so each answer serves a single `fetch` call.
 */
const answer = (body: BodyInit | null, status = 200) => fetch.mockResolvedValueOnce(new Response(body, { status }))
/**
 * `Headers` turns the names into lower case, so expectations list them that way whatever spelling
 * the client uses.
 */
const lastRequest = () => {
  const [url, init] = fetch.mock.lastCall ?? []
  return { url, ...init, headers: Object.fromEntries(new Headers(init?.headers)) }
}

test('browsers call their own origin and sign in with a cookie', async () => {
  answer('{"id":"1"}')
  expect(await apiRequest('/me')).toEqual({ id: '1' })
  expect(lastRequest()).toEqual({
    url: '/api/me',
    method: 'GET',
    body: undefined,
    credentials: 'same-origin',
    cache: 'no-store',
    headers: { accept: 'application/json', 'x-ruvo': '1' },
    signal: expect.any(AbortSignal),
  })
})

test('the phone app calls the configured server and signs in with its token only', async () => {
  // The client drops the trailing slash, otherwise the URL below would contain `//api`.
  setApiBase('https://api.example/')
  setNativeClient(true)
  setSessionToken('secret')
  answer('PK')
  expect(await (await apiBlob('/me/export?format=json')).text()).toBe('PK')
  expect(lastRequest()).toMatchObject({ url: 'https://api.example/api/me/export?format=json', credentials: 'omit' })
  expect(lastRequest().headers).toEqual({ authorization: 'Bearer secret', 'x-ruvo': '1', 'x-ruvo-client': 'native' })

  // The base is still set, so a browser must now send its cookie to another host.
  setNativeClient(false)
  answer('{}')
  await apiRequest('/me')
  expect(lastRequest().credentials).toBe('include')
})

// Only undefined means that there is no body. A check for truthiness would drop all four of these
// values.
test.for([[0, '0'], [false, 'false'], ['', '""'], [null, 'null']])('sends %j as a body', async ([body, text]) => {
  answer('{}')
  await apiRequest('/me/goals', { method: 'PUT', body })
  expect(lastRequest()).toMatchObject({ method: 'PUT', body: text, headers: { 'content-type': 'application/json' } })
})

test('resolves to undefined for a response without a body', async () => {
  // The `Response` constructor throws if a 204 has a body, even an empty string.
  answer(null, 204)
  expect(await apiRequest('/me')).toBeUndefined()
})

/**
 * Downloads are recognized as foreign by this type alone, while JSON calls fail because the page
 * can't be parsed.
 */
const page = new Headers({ 'Content-Type': 'text/html; charset=utf-8' })

// Without an error code in the body, a status above 500 becomes `offline`, but 500 itself and 413
// become `unknown`. A page with status 200 is reported with status 0, as if nothing had arrived.
test.for([
  ['the login page of a hotspot', '<h1>Welcome</h1>', 200, { status: 0, code: 'offline' }],
  ['an empty page', '', 200, { status: 0, code: 'offline' }],
  ['a proxy whose server is restarting', '<h1>Bad gateway</h1>', 502, { status: 502, code: 'offline' }],
  ['a hotspot that requires a login', 'Log in', 511, { status: 511, code: 'offline' }],
  ['a proxy that rejects large photos', '<h1>Too large</h1>', 413, { status: 413, code: 'unknown' }],
  ['a proxy with a fault', '<h1>Sorry</h1>', 500, { status: 500, code: 'unknown' }],
] as const)('%s doesn\'t count as a response from the server', async ([, body, status, failure]) => {
  const listener = vi.fn()
  const hooks = [serverResponded.on(listener), changeSaved.on(listener), sessionExpired.on(listener)]
  // The first call is a POST because GET requests never fire `changeSaved`, which would make that
  // check pointless.
  const calls = [() => apiRequest('/me/email', { method: 'POST', body: {} }), () => apiBlob('/me/export')]
  for (const call of calls) {
    fetch.mockResolvedValueOnce(new Response(body, { status, headers: page }))
    await expect(call()).rejects.toMatchObject(failure)
  }
  expect(listener).not.toHaveBeenCalled()
  hooks.forEach(({ off }) => off())
})

test('every failed call rejects with an ApiError', async () => {
  answer('{"code":"username_taken","field":"username"}', 409)
  await expect(apiRequest('/me')).rejects.toMatchObject({ status: 409, code: 'username_taken', field: 'username' })

  // The same status without a code would count as `offline`. The code proves that the server
  // itself responded.
  answer('{"code":"provider_unavailable"}', 503)
  await expect(apiBlob('/me/export')).rejects.toMatchObject({ status: 503, code: 'provider_unavailable', field: undefined })

  fetch.mockRejectedValueOnce(new TypeError('Failed to fetch'))
  await expect(apiRequest('/me')).rejects.toMatchObject({ status: 0, code: 'offline', message: '0 offline' })
})

// The JSON text of the photo has 90,002 characters with its quotes. At one per millisecond, that
// extends the default 30 seconds to about 120, so only the toggle has failed after 60 seconds and
// both have after 121.
test('a request without a response times out, but later if its body is large', async () => {
  vi.useFakeTimers()
  fetch.mockImplementation((_, init) => new Promise((_, reject) => {
    init?.signal?.addEventListener('abort', () => reject(new DOMException('', 'AbortError')))
  }))
  const failures: string[] = []
  const call = (name: string, body?: string) =>
    apiRequest(`/${name}`, { method: 'PUT', body }).catch(({ code }) => failures.push(`${name} ${code}`))
  void call('photo', 'x'.repeat(90_000))
  void call('toggle')
  await vi.advanceTimersByTimeAsync(60_000)
  expect(failures).toEqual(['toggle offline'])
  await vi.advanceTimersByTimeAsync(61_000)
  expect(failures).toEqual(['toggle offline', 'photo offline'])
  vi.useRealTimers()
})

test('retries pending requests once the device is online, except for writes', async () => {
  fetch.mockImplementation((_, init) => new Promise((_, reject) => {
    init?.signal?.addEventListener('abort', () => reject(new DOMException('', 'AbortError')))
  }))
  const read = apiRequest('/books/search?q=emma')
  void apiRequest('/library', { method: 'POST', body: {} })
  // Forgets the two calls so far but keeps the hanging implementation, so that the list below
  // shows only what was sent again.
  fetch.mockClear()
  answer('{"results":[]}')
  void onlineAgain.trigger()
  expect(await read).toEqual({ results: [] })
  expect(fetch.mock.calls.map(([url]) => url)).toEqual(['/api/books/search?q=emma'])
})

/** Responds with one of the words every nine seconds. Afterwards the response ends, or the connection falls silent. */
function slowly(words: string[], { ends = true, status = 200 } = {}) {
  fetch.mockImplementationOnce(async (_, init) => {
    const body = new ReadableStream({
      async start(line) {
        // A real `fetch` also breaks off the body when its signal aborts. Without this, the client
        // would wait for the next chunk forever.
        init?.signal?.addEventListener('abort', () => line.error(new DOMException('', 'AbortError')))
        for (const word of words) {
          // Nine seconds stay just below the ten seconds of silence that the client tolerates.
          await new Promise(resolve => { setTimeout(resolve, 9000) })
          line.enqueue(new TextEncoder().encode(word))
        }
        if (ends) line.close()
      },
    })
    return new Response(body, { status })
  })
}

// Five words take 45 seconds, longer than the default timeout of 30. The call still succeeds
// because the timer starts anew before each chunk.
test('waits for slow responses, but fails if one stops in the middle', async () => {
  vi.useFakeTimers()
  const [words, half] = [['{"reading":', '["Emma"', ',"Dracula"', ',"Momo"', ']}'], ['{"code":']]
  slowly(words)
  const list = apiRequest('/home')
  slowly(words)
  const file = apiBlob('/me/export').then(blob => blob.text())
  await vi.advanceTimersByTimeAsync(45_000)
  expect(await list).toEqual({ reading: ['Emma', 'Dracula', 'Momo'] })
  expect(await file).toBe(words.join(''))

  const failures: string[] = []
  // The refused call shows that error responses are read under the same silence limit, before
  // their status is looked at.
  for (const [name, call, status] of [
    ['saved', () => apiRequest('/saved', { method: 'POST' }), 200],
    ['refused', () => apiRequest('/refused'), 400],
    ['file', () => apiBlob('/file'), 200],
  ] as const) {
    slowly(half, { ends: false, status })
    call().catch(({ code }) => failures.push(`${name} ${code}`))
  }
  // The only chunk arrives after 9 seconds and the silence limit ends 10 seconds later, at 19. So
  // nothing has failed at 18 seconds, and everything has at 20.
  await vi.advanceTimersByTimeAsync(18_000)
  expect(failures).toEqual([])
  await vi.advanceTimersByTimeAsync(2000)
  expect(failures).toEqual(['saved offline', 'refused offline', 'file offline'])
  vi.useRealTimers()
})

test('requests a response that stopped in the middle again once the device is online', async () => {
  vi.useFakeTimers()
  slowly(['{"id":'], { ends: false })
  const me = apiRequest('/me')
  await vi.advanceTimersByTimeAsync(10_000)
  // The retry starts from scratch, so this is a whole body and not the rest of the first one.
  answer('{"id":"1"}')
  void onlineAgain.trigger()
  expect(await me).toEqual({ id: '1' })
  vi.useRealTimers()
})

test('retries a request that timed out if a later request got a response', async () => {
  vi.useFakeTimers()
  const missed = vi.fn()
  const { off } = networkFailed.on(missed)
  fetch.mockImplementation((_, init) => new Promise((_, reject) => {
    init?.signal?.addEventListener('abort', () => reject(new DOMException('', 'AbortError')))
  }))
  const read = apiRequest('/home')
  // The second request must start later than the first, since only an answer to a later request
  // proves that the device is online.
  await vi.advanceTimersByTimeAsync(5000)
  answer('{"contract":1}')
  await apiRequest('/version')
  answer('{"reading":[]}')
  // Completes the 30 seconds after which the first request times out. Its single retry then takes
  // the answer queued above.
  await vi.advanceTimersByTimeAsync(25_000)
  expect(await read).toEqual({ reading: [] })
  // The event belongs to the final failure, so a timeout that a retry makes good stays unnoticed.
  expect(missed).not.toHaveBeenCalled()
  off()
  vi.useRealTimers()
})

test('returns the full URL of images from the server', () => {
  setApiBase('https://api.example')
  expect(apiAssetUrl('/api/avatars/1.jpg')).toBe('https://api.example/api/avatars/1.jpg')
  expect(apiAssetUrl('data:image/png;base64,AA')).toBe('data:image/png;base64,AA')
  expect(apiAssetUrl('')).toBeNull()
})

// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createApp, defineComponent, h, shallowRef } from 'vue'
import { parseEventStream } from '@/utils/browser/eventStream'
import { sessionExpired } from './api'
import { onOtherDeviceChange, onStreamRefresh, useLiveStream, type StreamHandlers } from './liveStream'

/**
 * The server's side of one faked request. `send` and `end` resolve once the client has had a turn
 * to react, and `signal` shows whether the client has given the connection up.
 */
interface Connection {
  send: (text: string) => Promise<unknown>
  end: () => Promise<unknown>
  signal: AbortSignal
}

let connections: Connection[] = []
let refuse = false
/**
 * Advancing the fake clock by nothing still lets pending promise callbacks run, so the client has
 * read a chunk before the test goes on.
 */
const soon = () => vi.advanceTimersByTimeAsync(0)

function connect(_url: string, { signal }: { signal: AbortSignal }) {
  let stream: ReadableStreamDefaultController<Uint8Array>
  const body = new ReadableStream<Uint8Array>({ start: controller => { stream = controller } })
  // The faked body knows nothing of the signal, so an abort has to break it by hand, as a real
  // fetch would. Otherwise the client's pending read would never settle.
  signal.addEventListener('abort', () => { try { stream.error(new Error('aborted')) } catch { /* The stream has already ended. */ } })
  // Refused requests are recorded too, so the length of `connections` counts attempts, not
  // successes.
  connections.push({
    signal,
    send: text => { stream.enqueue(new TextEncoder().encode(text)); return soon() },
    end: () => { stream.close(); return soon() },
  })
  return Promise.resolve(refuse ? new Response(null, { status: 401 }) : new Response(body))
}

const mounted: (() => void)[] = []

/**
 * The stream subscribes in lifecycle hooks, so it needs a mounted component. `leave` unmounts this
 * one, even if others are mounted later.
 */
function listen(handlers: StreamHandlers = {}) {
  let stream = {} as ReturnType<typeof useLiveStream>
  const app = createApp({ setup: () => { stream = useLiveStream(handlers) }, render: () => null })
  app.mount(document.createElement('div'))
  mounted.push(() => app.unmount())
  return { ...stream, leave: mounted.at(-1) as () => void }
}

beforeEach(() => {
  vi.useFakeTimers()
  vi.stubGlobal('fetch', vi.fn(connect))
  connections = []
  refuse = false
})
// The subscribers and the connection are module state that all tests share. Unmounting every app
// closes the stream, and `splice(0)` empties the list so that none is unmounted twice.
afterEach(() => { for (const leave of mounted.splice(0)) leave() })

test('parses complete events and returns the rest of the text', () => {
  // An event without data, like this `ready`, yields nothing, which is why the other tests send
  // `data: {}` with it. Only one space after the colon is dropped, so the second line of data
  // keeps the other.
  const { events, rest } = parseEventStream(
    ': keep\r\n\r\nevent: ready\n\nevent: update \ndata:{}\r\n\r\nid: 7\ndata: one\ndata:  two\n\nevent: mess')
  expect(events).toEqual([{ event: 'update', data: '{}' }, { event: 'message', data: 'one\n two' }])
  expect(rest).toBe('event: mess')
})

test('all subscribers share one connection', async () => {
  const [message, update, refresh] = [vi.fn(), vi.fn(), vi.fn()]
  const { off } = onStreamRefresh(refresh)
  const { live } = listen({ message })
  listen({ update })
  expect(connections).toHaveLength(1)

  // The chunk ends in the middle of the message's JSON. Nothing may be delivered until the next
  // chunk completes it.
  await connections[0]?.send('event: ready\ndata: {}\n\nevent: message\ndata: {"body":"h')
  expect([live.value, message.mock.calls, refresh.mock.calls.length]).toEqual([true, [], 1])
  expect(update.mock.calls, 'changes since the page was loaded').toEqual([[null]])
  await connections[0]?.send('i"}\n\nevent: message\ndata: no json\n\nevent: update\ndata: {}\n\n')
  await connections[0]?.send('event: update\ndata: {"groupReadId":"emma"}\n\n')
  expect(message.mock.calls).toEqual([[{ body: 'hi' }]])
  expect(update.mock.calls).toEqual([[null], [null], ['emma']])
  // One call for `ready` and one for each of the two updates. Messages cause none, and the text
  // that isn't JSON is skipped.
  expect(refresh).toHaveBeenCalledTimes(3)
  off()
})

test('reconnects with growing delays after a lost connection', async () => {
  const update = vi.fn()
  const { live } = listen({ update })
  await connections[0]?.send('event: ready\ndata: {}\n\n')
  update.mockClear()
  refuse = true
  await connections[0]?.end()
  expect(live.value).toBe(false)

  // Doubling would give 16,000 ms for the fifth delay, but the limit is 15,000. Checking one
  // millisecond before and at each delay proves that the retry comes neither early nor late.
  for (const [index, wait] of [1000, 2000, 4000, 8000, 15_000, 15_000].entries()) {
    await vi.advanceTimersByTimeAsync(wait - 1)
    expect(connections).toHaveLength(index + 1)
    await vi.advanceTimersByTimeAsync(1)
    expect(connections).toHaveLength(index + 2)
  }

  // Going online replaces the waiting retry and resets the backoff. The eighth attempt is refused
  // as well, but the ninth follows after one second instead of 15.
  window.dispatchEvent(new Event('online'))
  await soon()
  expect(connections).toHaveLength(8)
  refuse = false
  await vi.advanceTimersByTimeAsync(1000)
  expect(connections).toHaveLength(9)

  // Events during the break were missed, so the `ready` event triggers an update.
  expect(update).not.toHaveBeenCalled()
  await connections[8]?.send('event: ready\ndata: {}\n\n')
  expect(update.mock.calls).toEqual([[null]])
})

test('retry delays grow until a connection lasts', async () => {
  listen()
  const greeting = 'event: ready\ndata: {}\n\n'
  const greeted = new Set<Connection>()
  for (let second = 0; second < 60; second++) {
    const newest = connections.at(-1)
    if (newest && !greeted.has(newest)) {
      greeted.add(newest)
      await newest.send(greeting)
      await newest.end()
    }
    await vi.advanceTimersByTimeAsync(1000)
  }
  // Attempts start at about 0, 1, 3, 7, 15, 30, 45 and 60 seconds. If `ready` alone reset the
  // backoff, there would be one every second.
  expect(connections.length).toBeLessThan(10)

  await vi.advanceTimersByTimeAsync(15_000)
  const tried = connections.length
  await connections.at(-1)?.send(greeting)
  // 20 seconds are more than the 15 that make a connection stable, but less than the 45 of silence
  // that would abort it. So the next retry comes after the first delay again.
  await vi.advanceTimersByTimeAsync(20_000)
  await connections.at(-1)?.end()
  await vi.advanceTimersByTimeAsync(1000)
  expect(connections).toHaveLength(tried + 1)
})

test('reports an expired session if the stream responds with 401', async () => {
  const refused = vi.fn()
  const { off } = sessionExpired.on(refused)
  listen()
  await connections[0]?.end()
  expect(refused).not.toHaveBeenCalled()
  refuse = true
  await vi.advanceTimersByTimeAsync(1000)
  expect(refused).toHaveBeenCalledTimes(1)
  off()
})

test('reports changes on other devices, and assumes that a lost connection has missed some', async () => {
  const changed = vi.fn()
  const { off } = onOtherDeviceChange(changed)
  listen()
  await connections[0]?.send('event: ready\ndata: {}\n\nevent: changed\ndata: {}\n\n')
  // Only the `changed` event counts here. The first `ready` reports nothing because no connection
  // was lost before it, unlike the second one below.
  expect(changed).toHaveBeenCalledTimes(1)
  await connections[0]?.end()
  await vi.advanceTimersByTimeAsync(1000)
  await connections[1]?.send('event: ready\ndata: {}\n\n')
  expect(changed).toHaveBeenCalledTimes(2)
  off()
})

test('reconnects if the server doesn\'t respond', async () => {
  vi.stubGlobal('fetch', vi.fn((_url: string, { signal }: RequestInit) => new Promise((_, reject) => {
    signal?.addEventListener('abort', () => reject(new Error('aborted')))
  })))
  listen()
  // The unanswered request is aborted after 45 seconds and repeated one second later, so the
  // second is still waiting at 50.
  await vi.advanceTimersByTimeAsync(50_000)
  expect(fetch).toHaveBeenCalledTimes(2)
})

test('reconnects if the stream falls silent', async () => {
  const { live } = listen()
  await connections[0]?.send('event: ready\ndata: {}\n\n')
  await vi.advanceTimersByTimeAsync(40_000)
  await connections[0]?.send(': keep\n\n')
  // The keep-alive yields no event but restarts the 45 seconds. The stream is thus still live at
  // 80 seconds, dies at 85 and is replaced at 86.
  await vi.advanceTimersByTimeAsync(40_000)
  expect(live.value).toBe(true)
  await vi.advanceTimersByTimeAsync(10_000)
  expect([live.value, connections.length]).toEqual([false, 2])
})

test('closes the stream while the window is hidden', async () => {
  const update = vi.fn()
  listen({ update })
  await connections[0]?.send('event: ready\ndata: {}\n\n')
  update.mockClear()
  const see = (seen: boolean) => {
    vi.spyOn(document, 'hidden', 'get').mockReturnValue(!seen)
    document.dispatchEvent(new Event('visibilitychange'))
    return soon()
  }
  await see(false)
  await vi.advanceTimersByTimeAsync(60_000)
  // Closing on purpose schedules no retry, so a whole minute passes without a second connection.
  expect([connections.length, connections[0]?.signal.aborted]).toEqual([1, true])
  await see(true)
  await connections[1]?.send('event: ready\ndata: {}\n\n')
  expect(update.mock.calls).toEqual([[null]])
})

test('the next page takes over the open connection', async () => {
  const [before, after] = [vi.fn(), vi.fn()]
  const pageThat = (update: () => void) => defineComponent(() => {
    useLiveStream({ update })
    return () => null
  })
  const page = shallowRef(pageThat(before))
  const app = createApp(() => h(page.value))
  app.mount(document.createElement('div'))
  mounted.push(() => app.unmount())
  await connections[0]?.send('event: ready\ndata: {}\n\n')
  page.value = pageThat(after)
  await soon()
  // The new page subscribes before the old one's unmounted hook runs, so the set of subscribers is
  // never empty. Without a new connection there is no `ready`, hence no call of `after` yet.
  expect([connections.length, connections[0]?.signal.aborted, after.mock.calls.length]).toEqual([1, false, 0])
  await connections[0]?.send('event: update\ndata: {}\n\n')
  expect([before.mock.calls.length, after.mock.calls.length]).toEqual([1, 1])
})

test('closes the connection when the last subscriber leaves, and doesn\'t reconnect', async () => {
  const first = listen()
  const second = listen()
  first.leave()
  expect(connections[0]?.signal.aborted).toBe(false)
  second.leave()
  expect(connections[0]?.signal.aborted).toBe(true)
  // Both apps are already unmounted, so `afterEach` must not do it again.
  mounted.length = 0

  refuse = true
  const third = listen()
  await soon()
  // The refused attempt has already scheduled a retry, which leaving must cancel. The two
  // connections are the shared one and this refused one.
  third.leave()
  mounted.length = 0
  await vi.advanceTimersByTimeAsync(60_000)
  expect(connections).toHaveLength(2)
})

import { vi } from 'vitest'

export interface Call {
  /** Method and path, such as `PATCH /me/settings`. */
  name: string
  body: unknown
  answer: (body?: unknown, status?: number) => void
  /** Responds with an error code. */
  refuse: (code: string, status?: number) => void
  /** Fails the request as if the connection had been lost. */
  dropConnection: () => void
}

/** Replaces `fetch`. The test answers each call itself, in any order, or defines responses beforehand in `rules`. */
export function fakeServer(rules: Record<string, unknown> = {}) {
  const calls: Call[] = []

  vi.stubGlobal('fetch', (url: string, { method = 'GET', body, signal }: RequestInit = {}) => new Promise((resolve, reject) => {
    const respond = (answer: unknown, status: number) => {
      resolve(answer === undefined ? new Response(null, { status: 204 }) : Response.json(answer, { status }))
    }
    const call: Call = {
      name: `${method} ${url.replace(/^.*?\/api/, '')}`,
      body: typeof body === 'string' ? JSON.parse(body) : undefined,
      answer: (answer, status = 200) => respond(answer, status),
      refuse: (code, status = 400) => respond({ code }, status),
      dropConnection: () => reject(new TypeError('Failed to fetch')),
    }
    signal?.addEventListener('abort', call.dropConnection)
    calls.push(call)
    if (call.name in rules) call.answer(rules[call.name])
  }))

  return {
    calls,
    rules,
    names: () => calls.map(call => call.name),
    /** Returns the latest call with this name. */
    call(name: string): Call {
      const latestCall = calls.findLast(call => call.name === name)
      if (!latestCall) throw new Error(`Nobody called ${name}, only ${calls.map(call => call.name).join(', ') || 'nothing'}.`)
      return latestCall
    },
  }
}

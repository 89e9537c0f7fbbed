import type { ErrorBody } from '@contract/errors'

export type SendRequest = (path: string, init: RequestInit) => Response | Promise<Response>

/** Sends requests as the client does. `get`, `post` and the like return the parsed response and throw on errors. */
export class Caller {
  constructor(private readonly request: SendRequest, readonly token?: string) {}

  get = <T>(path: string) => this.fetchJson<T>('GET', path)
  post = <T>(path: string, body?: unknown) => this.fetchJson<T>('POST', path, body)
  put = <T>(path: string, body?: unknown) => this.fetchJson<T>('PUT', path, body)
  patch = <T>(path: string, body?: unknown) => this.fetchJson<T>('PATCH', path, body)
  delete = <T = void>(path: string) => this.fetchJson<T>('DELETE', path)

  /** The error code of a request that should fail: `await ada.errorCode('PATCH', '/me', { username: 'x' })`. */
  async errorCode(method: string, path: string, body?: unknown): Promise<string> {
    const response = await this.send(method, path, body)
    if (response.status < 400) throw new Error(`${method} ${path} answered ${response.status}, but should have refused.`)
    return (await response.json() as ErrorBody).code
  }

  /** Returns the whole response, for tests of headers and statuses. */
  send(method: string, path: string, body?: unknown, headers: Record<string, string> = {}) {
    return this.request(path, {
      method,
      body: body === undefined ? undefined : JSON.stringify(body),
      headers: {
        'X-Ruvo': '1',
        ...(body !== undefined && { 'Content-Type': 'application/json' }),
        ...(this.token && { Authorization: `Bearer ${this.token}` }),
        ...headers,
      },
    })
  }

  private async fetchJson<T>(method: string, path: string, body?: unknown): Promise<T> {
    const response = await this.send(method, path, body)
    const text = await response.text()
    if (!response.ok) throw new Error(`${method} ${path} answered ${response.status} ${text}`)
    return (text ? JSON.parse(text) : undefined) as T
  }
}

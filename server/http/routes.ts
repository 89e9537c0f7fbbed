import type { Context } from 'hono'
import type { z } from 'zod'
import type { RateLimit } from '../config'
import type { JsonText } from '../db'
import type { Services } from '../services'
import type { Reader } from './access'

type Method = 'GET' | 'POST' | 'PUT' | 'PATCH' | 'DELETE'

type Names<Path extends string>
  = Path extends `${string}:${infer Name}/${infer Rest}` ? Name | Names<Rest>
    : Path extends `${string}:${infer Name}` ? Name : never

/** What a handler gets: the services, who calls, and the checked input. */
export interface Call<Path extends string, Who, Query, Body> extends Services {
  reader: Who
  params: Record<Names<Path>, string>
  query: Query
  body: Body
  /** The caller's network address. */
  address: string
  /** For the few calls that set cookies or answer with something else than a record. */
  http: Context
}

/** A record, one that the database has written, a whole response, or nothing for 204. */
export type Answer = object | JsonText<unknown> | Response | void

export const megabyte = 1024 * 1024

interface Options<Query, Body> {
  query?: z.ZodType<Query>
  body?: z.ZodType<Body>
  /** In bytes; one megabyte when left out. */
  bodyLimit?: number
  /** Mail programs call it too, which can't send our header: the token in the address shows that the call is meant. */
  signed?: boolean
  /** Counts the call under a limit of its own; `none` for pictures and the event stream. */
  limit?: RateLimit | 'none'
}

export interface Route extends Options<unknown, unknown> {
  method: Method
  path: string
  /** `reader`: only with a session. `open`: anybody; the reader is known when there is one. */
  access: 'reader' | 'open'
  handle: (call: Call<string, Reader, unknown, unknown>) => Answer | Promise<Answer>
}

type Handler<Name extends string, Who, Query, Body> = (call: Call<Name, Who, Query, Body>) => Answer | Promise<Answer>

/** The calls of one resource: `routes.reader('GET /library/:id', {}, ({ db, reader, params }) => ...)`. */
export class Routes {
  readonly all: Route[] = []

  reader<Name extends `${Method} /${string}`, Query = undefined, Body = undefined>(
    name: Name, options: Options<Query, Body>, handle: Handler<Name, Reader, Query, Body>,
  ) {
    this.add('reader', name, options, handle as Route['handle'])
  }

  open<Name extends `${Method} /${string}`, Query = undefined, Body = undefined>(
    name: Name, options: Options<Query, Body>, handle: Handler<Name, Reader | null, Query, Body>,
  ) {
    this.add('open', name, options, handle as Route['handle'])
  }

  private add(access: Route['access'], name: string, options: Options<unknown, unknown>, handle: Route['handle']) {
    const [method, path = ''] = name.split(' ')
    this.all.push({ ...options, method: method as Method, path, access, handle })
  }
}

/** Fixed paths before those with a parameter in the same place, so that the order of writing means nothing. */
export function bySpecificity(a: Route, b: Route): number {
  const key = (route: Route) => route.path.replace(/:[^/]+/g, '~')
  return key(a) < key(b) ? -1 : key(a) > key(b) ? 1 : 0
}

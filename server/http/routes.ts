import type { Context } from 'hono'
import type { z } from 'zod'
import type { CallName, Calls, PathNames } from '@contract/calls'
import type { RateLimit } from '../config'
import type { JsonText } from '../db'
import type { Services } from '../services'
import type { Reader } from './access'

type Method = 'GET' | 'POST' | 'PUT' | 'PATCH' | 'DELETE'

/** What a handler gets: the services, who calls, and the checked input. */
export interface Call<Path extends string, Caller, Query, Body> extends Services {
  reader: Caller
  params: Record<PathNames<Path>, string>
  query: Query
  body: Body
  /** The caller's network address, for limits. */
  address: string
  /** For the few calls that set cookies or answer with something else than a record. */
  http: Context
}

/** A record, one that the database has written, a whole response, or nothing for 204. */
export type HandlerResult = object | JsonText<unknown> | Response | void

/** What the contract promises for a call. One that it doesn't name may answer no record. */
type ResultOf<Name extends string> = RecordResult<Name extends CallName ? Calls[Name]['answer'] : void>
type RecordResult<Answer> = [Answer] extends [void] ? Response | void : Answer | JsonText<Answer> | Response

/** What the contract says is sent. */
type InputOf<Name extends string, Part extends 'query' | 'body'>
  = Name extends CallName ? Calls[Name] extends Record<Part, infer Input> ? Input : never : unknown

export const megabyte = 1024 * 1024

interface Options<Query, Body, QueryInput = unknown, BodyInput = unknown> {
  query?: z.ZodType<Query, QueryInput>
  body?: z.ZodType<Body, BodyInput>
  /** In bytes; one megabyte when left out. */
  bodyLimit?: number
  /** Mail programs call it too, which can't send our header: the token in the address shows that the call is meant. */
  csrfExempt?: boolean
  /** Counts the call under a limit of its own; `none` for pictures and the event stream. */
  limit?: RateLimit | 'none'
}

export interface Route extends Options<unknown, unknown> {
  method: Method
  path: string
  /** `reader`: only with a session. `open`: anybody; the reader is known when there is one. */
  access: 'reader' | 'open'
  handle: (call: Call<string, Reader, unknown, unknown>) => HandlerResult | Promise<HandlerResult>
}

type OptionsOf<Name extends string, Query, Body> = Options<Query, Body, InputOf<Name, 'query'>, InputOf<Name, 'body'>>

type Handler<Name extends string, Caller, Query, Body>
  = (call: Call<Name, Caller, Query, Body>) => ResultOf<Name> | Promise<ResultOf<Name>>

/** The calls of one resource: `routes.reader('GET /library/:id', {}, ({ db, reader, params }) => ...)`. */
export class Routes {
  readonly all: Route[] = []

  reader<Name extends `${Method} /${string}`, Query = undefined, Body = undefined>(
    name: Name, options: OptionsOf<Name, Query, Body>, handle: Handler<Name, Reader, Query, Body>,
  ) {
    this.add('reader', name, options as Options<unknown, unknown>, handle as Route['handle'])
  }

  open<Name extends `${Method} /${string}`, Query = undefined, Body = undefined>(
    name: Name, options: OptionsOf<Name, Query, Body>, handle: Handler<Name, Reader | null, Query, Body>,
  ) {
    this.add('open', name, options as Options<unknown, unknown>, handle as Route['handle'])
  }

  private add(access: Route['access'], name: string, options: Options<unknown, unknown>, handle: Route['handle']) {
    const [method, path = ''] = name.split(' ')
    this.all.push({ ...options, method: method as Method, path, access, handle })
  }
}

/** Fixed paths before those with a parameter in the same place, so that the order of writing means nothing. */
export function bySpecificity(a: Route, b: Route): number {
  const sortKey = (route: Route) => route.path.replace(/:[^/]+/g, '~')
  return sortKey(a) < sortKey(b) ? -1 : sortKey(a) > sortKey(b) ? 1 : 0
}

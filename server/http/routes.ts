import type { Context } from 'hono'
import type { z } from 'zod'
import type { CallName, Calls, PathNames } from '@contract/calls'
import type { RateLimit } from '../config'
import type { JsonText } from '../db'
import type { Services } from '../services'
import type { Reader } from './access'

type Method = 'GET' | 'POST' | 'PUT' | 'PATCH' | 'DELETE'

/** The argument of a route's handler: the services, the reader and the validated input. */
export interface Call<Path extends string, Caller, Query, Body> extends Services {
  reader: Caller
  params: Record<PathNames<Path>, string>
  query: Query
  body: Body
  /** The client's network address, for rate limits. */
  address: string
  /** The request's context, for routes that read headers, set cookies or don't return a record. */
  http: Context
}

/** A record, as an object or as JSON from the database, a complete response, or nothing for status 204. */
export type HandlerResult = object | JsonText<unknown> | Response | void

/** The result that the contract defines. Routes that it doesn't list can't return a record. */
type ResultOf<Name extends string> = RecordResult<Name extends CallName ? Calls[Name]['answer'] : void>
type RecordResult<Answer> = [Answer] extends [void] ? Response | void : Answer | JsonText<Answer> | Response

/** The query or body that the contract defines. */
type InputOf<Name extends string, Part extends 'query' | 'body'>
  = Name extends CallName ? Calls[Name] extends Record<Part, infer Input> ? Input : never : unknown

export const megabyte = 1024 * 1024

interface Options<Query, Body, QueryInput = unknown, BodyInput = unknown> {
  query?: z.ZodType<Query, QueryInput>
  body?: z.ZodType<Body, BodyInput>
  /** In bytes. Defaults to one megabyte. */
  bodyLimit?: number
  /** Whether requests need no CSRF header, since mail programs send them. A token in the URL protects them instead. */
  csrfExempt?: boolean
  /** A separate rate limit, or `none` for pictures and the event stream. Other routes share the limit `calls`. */
  limit?: RateLimit | 'none'
}

export interface Route extends Options<unknown, unknown> {
  method: Method
  path: string
  /** `reader` requires a session. `open` also allows guests. */
  access: 'reader' | 'open'
  handle: (call: Call<string, Reader, unknown, unknown>) => HandlerResult | Promise<HandlerResult>
}

type OptionsOf<Name extends string, Query, Body> = Options<Query, Body, InputOf<Name, 'query'>, InputOf<Name, 'body'>>

type Handler<Name extends string, Caller, Query, Body>
  = (call: Call<Name, Caller, Query, Body>) => ResultOf<Name> | Promise<ResultOf<Name>>

/** The routes of one subject: `library.reader('GET /library/:id', {}, ({ db, reader, params }) => ...)`. */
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

/** Sorts fixed paths before those with a parameter in the same position, so that routes can be added in any order. */
export function bySpecificity(a: Route, b: Route): number {
  const lastAsciiCharacter = '~'
  const sortKey = (route: Route) => route.path.replace(/:[^/]+/g, lastAsciiCharacter)
  const [keyA, keyB] = [sortKey(a), sortKey(b)]
  if (keyA === keyB) return 0
  return keyA < keyB ? -1 : 1
}

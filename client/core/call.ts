import type { CallName, Calls, PathNames } from '@contract/calls'
import { withQuery, type QueryValues } from '@/utils/browser/query'
import { apiRequest, type ApiOptions } from './api'

/** Callers may pass a number where the query takes any string, and null for an optional value. */
type QueryInputValue<Value> = Value | (string extends Value ? number : never) | (undefined extends Value ? null : never)
type QueryInput<Query> = { [Key in keyof Query]: QueryInputValue<Query[Key]> }

/** The path parameters, query and body of a call. Parts that the call doesn't have are undefined. */
interface CallParts<Name extends CallName> {
  params: [PathNames<Name>] extends [never] ? undefined : Record<PathNames<Name>, string | number>
  query: Calls[Name] extends { query: infer Query } ? QueryInput<Query> : undefined
  body: Calls[Name] extends { body: infer Body } ? Body : undefined
}

/** The names of parts that callers may omit, because the call has no such part or all its fields are optional. */
type Optional<Parts> = { [Part in keyof Parts]: Partial<Parts[Part]> extends Parts[Part] ? Part : never }[keyof Parts]
type Input<Parts> = Omit<Parts, Optional<Parts>> & Partial<Pick<Parts, Optional<Parts>>>
type Arguments<Parts> = Partial<Parts> extends Input<Parts>
  ? [input?: Input<Parts> & RequestSettings]
  : [input: Input<Parts> & RequestSettings]

type RequestSettings = Pick<ApiOptions, 'survivesSignOut' | 'timeoutMs'>

interface CallInput extends RequestSettings {
  params?: Record<string, string | number>
  query?: QueryValues
  body?: unknown
}

/** Sends a request that is typed by the API contract: `call('GET /library/:id', { params: { id } })`. */
export function call<Name extends CallName>(
  name: Name, ...[input]: Arguments<CallParts<Name>>
): Promise<Calls[Name]['answer']> {
  const { params, query, ...options } = (input ?? {}) as CallInput
  const [method] = name.split(' ')
  return apiRequest(buildPath(name, { params, query }), { method, ...options })
}

/** The path of a GET request with its query, usable as a cache key. Its type includes the type of the response. */
export type RequestPath<Answer> = string & { readonly answer?: Answer }

export const requestPath = <Name extends CallName & `GET ${string}`>(
  name: Name, ...[input]: Arguments<CallParts<Name>>
): RequestPath<Calls[Name]['answer']> => buildPath(name, input as CallInput)

export const fetchPath = <Answer>(path: RequestPath<Answer>): Promise<Answer> => apiRequest(path)

function buildPath(name: CallName, { params, query = {} }: CallInput = {}): string {
  const [, pattern = ''] = name.split(' ')
  const path = pattern.replace(/:(\w+)/g, (_, key: string) => encodeURIComponent(params?.[key] ?? ''))
  return withQuery(path, query)
}

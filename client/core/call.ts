import type { CallName, Calls, PathNames } from '@contract/calls'
import { withQuery, type QueryValues } from '@/utils/browser/query'
import { apiRequest, type ApiOptions } from './api'

/** An address holds texts: where any will do, a number may be given, and null where the value may be left out. */
type QueryInputValue<Value> = Value | (string extends Value ? number : never) | (undefined extends Value ? null : never)
type QueryInput<Query> = { [Key in keyof Query]: QueryInputValue<Query[Key]> }

/** What a call needs: the names in its path, its query and its body, each where it has one. */
interface CallParts<Name extends CallName> {
  params: [PathNames<Name>] extends [never] ? undefined : Record<PathNames<Name>, string | number>
  query: Calls[Name] extends { query: infer Query } ? QueryInput<Query> : undefined
  body: Calls[Name] extends { body: infer Body } ? Body : undefined
}

/** A part that may be left out whole: there is none, or nothing in it has to be said. */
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

/** Calls the server as the contract says: `call('GET /library/:id', { params: { id } })`. */
export function call<Name extends CallName>(
  name: Name, ...[input]: Arguments<CallParts<Name>>
): Promise<Calls[Name]['answer']> {
  const { params, query, ...options } = (input ?? {}) as CallInput
  const [method] = name.split(' ')
  return apiRequest(buildPath(name, { params, query }), { method, ...options })
}

/** A question as a text, under which its answer can be kept. It knows the type of that answer. */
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

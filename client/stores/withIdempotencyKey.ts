import type { Id } from '@contract/records'
import { isNetworkError } from '@/core/api'
import { randomUuid } from '@/utils/randomUuid'
import { readerChanged } from './events'

/** For what may reach the server twice: when no answer comes, it goes out once more. */
export function retryOnce<Result>(send: () => Promise<Result>): Promise<Result> {
  return send().catch(error => {
    if (!isNetworkError(error)) throw error
    return send()
  })
}

/**
 * Sends something new under an id of its own. When no answer comes, nobody knows whether the server has made it: so the
 * same thing goes out again under the same id, at once and whenever the reader tries again, and stays one thing.
 */
export function withIdempotencyKey<Input extends unknown[], Result>(
  send: (id: Id, ...input: Input) => Promise<Result>,
) {
  const unconfirmedIds = new Map<string, Id>()
  readerChanged.on(() => unconfirmedIds.clear())

  return async (...input: Input): Promise<Result> => {
    const inputKey = JSON.stringify(input)
    const id = unconfirmedIds.get(inputKey) ?? randomUuid()
    unconfirmedIds.set(inputKey, id)
    const result = await retryOnce(() => send(id, ...input))
    unconfirmedIds.delete(inputKey)
    return result
  }
}

import type { Id } from '@contract/records'
import { isNetworkError } from '@/core/api'
import { randomUuid } from '@/utils/randomUuid'
import { readerChanged } from './events'

/** Sends a request again if it gets no response. Use it only if the server may safely receive the request twice. */
export function retryOnce<Result>(send: () => Promise<Result>): Promise<Result> {
  return send().catch(error => {
    if (!isNetworkError(error)) throw error
    return send()
  })
}

/**
 * Creates records with ids that the client generates. If a response got lost, the record may already exist. So the same
 * input is sent with the same id, both in the immediate retry and when the reader tries again.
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

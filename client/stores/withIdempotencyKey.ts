import type { Id } from '@contract/records'
import { isNetworkError } from '@/core/api'
import { randomUuid } from '@/utils/randomUuid'
import { readerChanged } from './events'

/** For what may reach the server twice: when no answer comes, it goes out once more. */
export function retryOnce<Answer>(send: () => Promise<Answer>): Promise<Answer> {
  return send().catch(error => {
    if (!isNetworkError(error)) throw error
    return send()
  })
}

/**
 * Sends something new under an id of its own. When no answer comes, nobody knows whether the server has made it: so the
 * same thing goes out again under the same id, at once and whenever the reader tries again, and stays one thing.
 */
export function withIdempotencyKey<Input extends unknown[], Answer>(
  send: (id: Id, ...input: Input) => Promise<Answer>,
) {
  const unanswered = new Map<string, Id>()
  readerChanged.on(() => unanswered.clear())

  return async (...input: Input): Promise<Answer> => {
    const thing = JSON.stringify(input)
    const id = unanswered.get(thing) ?? randomUuid()
    unanswered.set(thing, id)
    const answer = await retryOnce(() => send(id, ...input))
    unanswered.delete(thing)
    return answer
  }
}

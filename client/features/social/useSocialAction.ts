import { ApiError } from '@/core/api'
import { ignoreApiError } from '@/core/logErrors'
import { useSocialStore } from '@/stores/social'
import { useAction } from '@/stores/useAction'
import { retryOnce } from '@/stores/withIdempotencyKey'

/**
 * Action of a social page, with error messages for these pages. If the response gets lost, `send` is called again, so
 * it must be safe to repeat.
 */
export function useSocialAction<Input extends unknown[], Answer>(
  send: (...input: Input) => Promise<Answer>, done?: (answer: Answer, ...input: Input) => unknown,
) {
  const social = useSocialStore()
  return useAction((...input: Input) => retryOnce(() => send(...input)), {
    onSuccess: done,
    handleError(fault) {
      social.error(fault)
      // The friendship has ended, so reload the friends.
      if (fault instanceof ApiError && fault.code === 'not_friends') social.loadFriends().catch(ignoreApiError)
      return true
    },
  })
}

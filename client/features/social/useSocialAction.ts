import { ApiError } from '@/core/api'
import { ignoreApiError } from '@/core/logErrors'
import { useSocialStore } from '@/stores/social'
import { useAction } from '@/stores/useAction'
import { retryOnce } from '@/stores/withIdempotencyKey'

/**
 * Action of a social page, with error messages for these pages. If the response gets lost, `send` is called again, so
 * it must be safe to repeat.
 */
export function useSocialAction<Input extends unknown[], Result>(
  send: (...input: Input) => Promise<Result>, onSuccess?: (result: Result, ...input: Input) => unknown,
) {
  const social = useSocialStore()
  return useAction((...input: Input) => retryOnce(() => send(...input)), {
    onSuccess,
    handleError(error) {
      social.error(error)
      const hasFriendshipEnded = error instanceof ApiError && error.code === 'not_friends'
      if (hasFriendshipEnded) social.loadFriends().catch(ignoreApiError)
      const isHandled = true
      return isHandled
    },
  })
}

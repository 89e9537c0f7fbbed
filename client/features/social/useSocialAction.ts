import { ApiError } from '@/core/api'
import { ignoreApiError } from '@/core/faults'
import { useSocialStore } from '@/stores/social'
import { useAction } from '@/stores/useAction'
import { retryOnce } from '@/stores/withIdempotencyKey'

/**
 * A button of a social page: what the server refuses is told in the words of these pages. All that readers do with one
 * another may reach the server twice.
 */
export function useSocialAction<Input extends unknown[], Answer>(
  send: (...input: Input) => Promise<Answer>, done?: (answer: Answer, ...input: Input) => unknown,
) {
  const social = useSocialStore()
  return useAction((...input: Input) => retryOnce(() => send(...input)), {
    onSuccess: done,
    handleError(fault) {
      social.error(fault)
      // Somebody has ended the friendship meanwhile.
      if (fault instanceof ApiError && fault.code === 'not_friends') social.loadFriends().catch(ignoreApiError)
      return true
    },
  })
}

import type { Ref } from 'vue'
import { ignoreApiError } from '@/core/logErrors'
import { useSocialStore } from '@/stores/social'

/** Shows a message after a failed load, except on pages without data, which show the error themselves. */
export function useLoadErrorHandler(shown: Ref<unknown>) {
  const social = useSocialStore()
  return (error: unknown) => shown.value ? social.error(error) : ignoreApiError(error)
}

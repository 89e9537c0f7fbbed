import type { Ref } from 'vue'
import { ignoreApiError } from '@/core/logErrors'
import { useSocialStore } from '@/stores/social'

/** Handles a failed load. Pages without data show the error themselves, so only others need a message. */
export function useLoadErrorHandler(shown: Ref<unknown>) {
  const social = useSocialStore()
  return (error: unknown) => shown.value ? social.error(error) : ignoreApiError(error)
}

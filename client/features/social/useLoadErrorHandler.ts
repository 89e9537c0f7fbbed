import type { Ref } from 'vue'
import { ignoreApiError } from '@/core/faults'
import { useSocialStore } from '@/stores/social'

/** What follows a failed load: a page with nothing to show says so itself, any other goes on showing it and toasts. */
export function useLoadErrorHandler(shown: Ref<unknown>) {
  const social = useSocialStore()
  return (error: unknown) => shown.value ? social.error(error) : ignoreApiError(error)
}

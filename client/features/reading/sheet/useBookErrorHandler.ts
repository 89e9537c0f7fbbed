import { getCurrentScope } from 'vue'
import { useRouter } from 'vue-router'
import { isNotFound } from '@/core/api'
import { useUiStore } from '@/stores/ui'

/** Reports an error with the page's book. If the book was removed, redirects to home. */
export function useBookErrorHandler() {
  const page = getCurrentScope()
  const router = useRouter()
  const ui = useUiStore()
  return (error: unknown) => {
    ui.apiError(error)
    if (isNotFound(error) && page?.active) void router.replace('/home')
  }
}

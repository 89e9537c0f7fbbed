import { getCurrentScope } from 'vue'
import { useRouter } from 'vue-router'
import { isNotFound } from '@/core/api'
import { useUiStore } from '@/stores/ui'

/** Says what went wrong with the page's book. Nobody waits for one that has been removed: home is next. */
export function useBookErrorHandler() {
  const page = getCurrentScope()
  const router = useRouter()
  const ui = useUiStore()
  return (error: unknown) => {
    ui.apiError(error)
    if (isNotFound(error) && page?.active) void router.replace('/home')
  }
}

import { useRouter } from 'vue-router'
import { useUiStore } from '@/stores/ui'
import { useScreenClass } from '@/utils/browser/screenClass'

/** A form that was saved leads back to the list; where the list stands beside it, it stays and says so. */
export function useAfterSaving() {
  const ui = useUiStore()
  const router = useRouter()
  const screenClass = useScreenClass()

  return () => screenClass.value === 'wide' ? ui.toast('warnPrefs.saved', 'info') : router.push('/settings')
}

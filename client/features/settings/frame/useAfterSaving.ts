import { useRouter } from 'vue-router'
import { useUiStore } from '@/stores/ui'
import { useScreenClass } from '@/utils/browser/screenClass'

/** After saving, returns to the settings list. If the list is beside the form, shows a message instead. */
export function useAfterSaving() {
  const ui = useUiStore()
  const router = useRouter()
  const screenClass = useScreenClass()

  return () => screenClass.value === 'wide' ? ui.toast('warnPrefs.saved', 'info') : router.push('/settings')
}

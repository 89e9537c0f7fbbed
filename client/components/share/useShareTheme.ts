import { computed } from 'vue'
import { useAuthStore } from '@/stores/auth'
import { isShareTheme, type ShareThemeId } from './engine/themes'

/** Pictures are shared in the reader's own theme. */
export function useShareTheme() {
  const auth = useAuthStore()
  const theme = computed<ShareThemeId>(() => {
    const chosen = auth.settings?.theme
    return isShareTheme(chosen) ? chosen : 'basis'
  })
  /** The theme at the moment when drawing begins. */
  const ready = () => Promise.resolve(theme.value)

  return { theme, ready }
}

import { computed } from 'vue'
import { useAuthStore } from '@/stores/auth'
import { isShareTheme, type ShareThemeId } from './engine/themes'

/** Theme of share images, which is the one that the reader has chosen for the app. */
export function useShareTheme() {
  const auth = useAuthStore()
  const theme = computed<ShareThemeId>(() => {
    const readerTheme = auth.settings?.theme
    return isShareTheme(readerTheme) ? readerTheme : 'basis'
  })
  const themeWhenDrawingStarts = () => Promise.resolve(theme.value)

  return { theme, ready: themeWhenDrawingStarts }
}

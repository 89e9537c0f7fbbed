/*
 * Keeps two themes apart: the one the reader has just chosen and the one stored in the settings. A
 * choice changes the preview first and then starts a save through the auth store, which confirms
 * it with a toast.
 */
import { computed, ref } from 'vue'
import type { ShareThemeId } from '@/components/share/engine/themes'
import { useShareTheme } from '@/components/share/useShareTheme'
import { useTranslate } from '@/i18n'
import { useAuthStore } from '@/stores/auth'
import { useUiStore } from '@/stores/ui'
import { useAction } from '@/stores/useAction'

/** Previews a chosen theme at once, and saves it unless another theme is still being saved. */
export function useThemePicker() {
  const { t } = useTranslate()
  const auth = useAuthStore()
  const ui = useUiStore()
  const { theme: savedTheme } = useShareTheme()

  const chosenTheme = ref<ShareThemeId>()
  // Until the first choice this follows the saved theme. After that the choice wins, even if
  // saving it fails.
  const selectedTheme = computed(() => chosenTheme.value ?? savedTheme.value)
  const nameOf = (theme: ShareThemeId) => t(`wrapped.theme.names.${theme}`)

  const { run: save } = useAction(async (theme: ShareThemeId) => {
    await auth.patchSettings({ theme })
    ui.toast('wrapped.theme.set', 'info', { name: nameOf(theme) })
  })

  function select(theme: ShareThemeId) {
    chosenTheme.value = theme
    // Choosing the theme in use just resets the preview, without a request or a toast.
    if (theme !== savedTheme.value) void save(theme)
  }

  return { inUse: savedTheme, selected: selectedTheme, nameOf, select }
}

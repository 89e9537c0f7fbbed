/*
 * Derives colours from the reader's settings and applies them in three places, each with its own
 * watcher. `useThemeSettings` picks the source of the settings and reduces them to an appearance
 * and a theme, which all the watchers share. One watcher writes them back to the storage for the
 * next start, one colours the document and its `theme-color` tag, and one styles the system bars.
 * The stored values have to be read before the first watcher runs, because it may overwrite them.
 */
import { useMediaQuery } from '@vueuse/core'
import { computed, watch } from 'vue'
import { appearances, skins as themes, type Skin } from '@contract/keys'
import type { Colour } from '@contract/records'
import { styleSystemBars } from '@/core/phone/systemBars'
import { lastReaderId } from '@/core/signIn'
import { router } from '@/router'
import { useAuthStore } from '@/stores/auth'
import { isDarkMode, themeBackgrounds, themeDarkColors } from '@/utils/bookcase/themes'
import { readStoredText, writeStoredText } from '@/utils/browser/storage'

// `startPage/appearance.ts` reads these keys before the app starts.
const appearanceKey = 'ruvo.appearance'
const themeKey = 'ruvo.theme'

const brandColour = '#46233F'

/** Applies the reader's theme and appearance to the page, the browser's toolbar and the phone's system bars. */
export function applyTheme() {
  const auth = useAuthStore()
  const { appearance, theme } = useThemeSettings()
  // `loaded` is watched too, since it can change while the other two stay the same. Writing before
  // that could replace the stored values too early.
  watch([() => auth.loaded, appearance, theme], ([loaded]) => {
    if (!loaded) return
    writeStoredText(appearanceKey, appearance.value)
    writeStoredText(themeKey, theme.value === 'basis' ? null : theme.value)
  }, { immediate: true })

  const isDeviceDark = useMediaQuery('(prefers-color-scheme: dark)')
  const isDark = computed(() => isDarkMode(appearance.value, isDeviceDark.value))

  watch([theme, isDark], () => colourPage(theme.value, isDark.value), { immediate: true })

  /** Themes without a separate dark mode are always dark. */
  const hasDarkBackground = computed(() => isDark.value || !(theme.value in themeDarkColors))
  // Affects the second argument of `styleSystemBars` only: a light page with `darkTop` passes
  // false and true.
  const hasDarkTop = computed(() => router.currentRoute.value.meta.darkTop === true)
  watch([hasDarkBackground, hasDarkTop], () => {
    void styleSystemBars(hasDarkBackground.value, hasDarkBackground.value || hasDarkTop.value)
  }, { immediate: true })
}

/** Until a reader's settings have loaded, and if that fails, those of the last reader apply. */
function useThemeSettings() {
  const auth = useAuthStore()
  // Read once and not reactive, so later writes don't change it. An unknown appearance is dropped
  // here, an unknown theme further below.
  const lastReadersSettings = {
    appearance: appearances.find(name => name === readStoredText(appearanceKey)),
    theme: readStoredText(themeKey),
  }
  const settings = computed(() => {
    // Loaded without settings has two meanings: with a remembered reader the request failed, so
    // the stored values still apply; without one it is a guest, who gets the defaults.
    const isGuest = auth.loaded && !lastReaderId()
    return auth.settings ?? (isGuest ? null : lastReadersSettings)
  })
  const appearance = computed(() => settings.value?.appearance ?? null)
  const theme = computed(() => themes.find(name => name === settings.value?.theme) ?? 'basis')
  return { appearance, theme }
}

function colourPage(theme: Skin, isDark: boolean) {
  const { dataset } = document.documentElement
  // The default theme's CSS rules have no theme selector, so the attribute must go, or the
  // previous theme would stay.
  if (theme === 'basis') delete dataset.theme
  else dataset.theme = theme
  dataset.mode = isDark ? 'dark' : 'light'

  document.querySelector('meta[name="theme-color"]')?.setAttribute('content', browserColour(theme, isDark))
}

function browserColour(theme: Skin, isDark: boolean): Colour {
  // A theme without a separate dark colour keeps its one background.
  if (isDark) return themeDarkColors[theme] ?? themeBackgrounds[theme]
  // The default theme shows the brand colour in light mode, not its page background.
  return theme === 'basis' ? brandColour : themeBackgrounds[theme]
}

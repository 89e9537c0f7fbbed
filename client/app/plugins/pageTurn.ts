import { watch } from 'vue'
import { cloneScreen } from '@/app/turn/screenCopy'
import { turnMode } from '@/app/turn/turnMode'
import { pageTurnMs, turnTransition } from '@/app/turn/turnTransition'
import '@/app/turn/pageTurn.css'
import { router } from '@/router'
import { useCurrentTab } from '@/router/currentTab'
import { useAuthStore } from '@/stores/auth'
import { useScreenClass } from '@/utils/browser/screenClass'
import { readStoredJson, writeStoredJson } from '@/utils/browser/storage'

const storageKey = 'ruvo.pageTurn'
/** When a copy goes whose page never came. */
const copyTimeoutMs = 800

/** Turns the page from one screen to the next. */
export function pageTurn() {
  const auth = useAuthStore()
  const currentTab = useCurrentTab()
  const screenClass = useScreenClass()
  // In low windows a page is longer than the screen, so that it can't turn as one leaf.
  const noTurnQuery = matchMedia('(prefers-reduced-motion: reduce), (max-width: 1099px) and (max-height: 400px)')

  // Guests, and the first moments of the app, go by what the last reader wanted.
  let isEnabled = readStoredSetting()
  watch(() => auth.settings?.pageTurn, setting => {
    if (typeof setting !== 'boolean') return
    isEnabled = setting
    writeStoredJson(storageKey, Number(setting))
  }, { immediate: true, flush: 'sync' })

  let position = historyPosition()
  let screenCopy: HTMLElement | null = null

  function removeCopy(element = screenCopy) {
    element?.remove()
    if (element === screenCopy) screenCopy = null
  }

  // Only now, when the next page has been loaded: until then the reader can still use this one.
  router.beforeResolve((to, from) => {
    removeCopy()
    const mode = turnMode({
      from,
      to,
      currentTab: currentTab.value,
      screenClass: screenClass.value,
      isEnabled: isEnabled && !noTurnQuery.matches,
      steps: stepsSince(position),
    })
    document.documentElement.dataset.turn = mode
    if (mode === 'off') return
    to.meta.pageTransition = turnTransition()
    if (mode !== 'still' && to.meta.layout !== from.meta.layout) turnWholeScreen(to.meta)
  })

  /** With the layout the whole screen changes, tab bar included: the old one leaves as a copy. */
  function turnWholeScreen(meta: typeof router.currentRoute.value.meta) {
    const leavingScreen = screenCopy = cloneScreen()
    meta.layoutTransition = {
      ...turnTransition(() => {
        if (!leavingScreen?.isConnected) return
        leavingScreen.classList.add('turn-leave-active')
        setTimeout(removeCopy, pageTurnMs, leavingScreen)
      }),
      onLeave: (_layout, done) => done(),
    }
  }

  router.afterEach((_to, _from, failure) => {
    // A way back that was refused is still being undone in the browser's history.
    if (failure) return removeCopy()
    position = historyPosition()
    if (!screenCopy) return
    const unusedCopy = screenCopy
    setTimeout(() => { if (!unusedCopy.className.includes('-leave-active')) removeCopy(unusedCopy) }, copyTimeoutMs)
  })
  router.onError(() => removeCopy())
}

const readStoredSetting = () => readStoredJson(storageKey) !== 0

/** The router numbers the entries of the browser's history. */
function historyPosition(): number | null {
  const position: unknown = (history.state as { position?: unknown } | null)?.position
  return typeof position === 'number' ? position : null
}

/** When the browser's own buttons were used, the history stands at the new page already. */
function stepsSince(previous: number | null) {
  const current = historyPosition()
  return current === null || previous === null ? 0 : current - previous
}

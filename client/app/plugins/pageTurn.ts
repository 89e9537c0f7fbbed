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
const copyLifetime = 800

/** Turns the page from one screen to the next. */
export function pageTurn() {
  const auth = useAuthStore()
  const currentTab = useCurrentTab()
  const screenClass = useScreenClass()
  // In low windows a page is longer than the screen, so that it can't turn as one leaf.
  const isCalm = matchMedia('(prefers-reduced-motion: reduce), (max-width: 1099px) and (max-height: 400px)')

  // Guests, and the first moments of the app, go by what the last reader wanted.
  let wanted = storedPageTurn()
  watch(() => auth.settings?.pageTurn, setting => {
    if (typeof setting !== 'boolean') return
    wanted = setting
    writeStoredJson(storageKey, Number(setting))
  }, { immediate: true, flush: 'sync' })

  let position = historyPosition()
  let copy: HTMLElement | null = null

  function removeCopy(which = copy) {
    which?.remove()
    if (which === copy) copy = null
  }

  // Only now, when the next page has been loaded: until then the reader can still use this one.
  router.beforeResolve((to, from) => {
    removeCopy()
    const mode = turnMode({
      from,
      to,
      currentTab: currentTab.value,
      screenClass: screenClass.value,
      wanted: wanted && !isCalm.matches,
      steps: stepsFrom(position),
    })
    document.documentElement.dataset.turn = mode
    if (mode === 'off') return
    to.meta.pageTransition = turnTransition()
    if (mode !== 'still' && to.meta.layout !== from.meta.layout) turnWholeScreen(to.meta)
  })

  /** With the layout the whole screen changes, tab bar included: the old one leaves as a copy. */
  function turnWholeScreen(meta: typeof router.currentRoute.value.meta) {
    const leaving = copy = cloneScreen()
    meta.layoutTransition = {
      ...turnTransition(() => {
        if (!leaving?.isConnected) return
        leaving.classList.add('turn-leave-active')
        setTimeout(removeCopy, pageTurnMs, leaving)
      }),
      onLeave: (_layout, done) => done(),
    }
  }

  router.afterEach((_to, _from, failure) => {
    // A way back that was refused is still being undone in the browser's history.
    if (failure) return removeCopy()
    position = historyPosition()
    if (!copy) return
    const waiting = copy
    setTimeout(() => { if (!waiting.className.includes('-leave-active')) removeCopy(waiting) }, copyLifetime)
  })
  router.onError(() => removeCopy())
}

const storedPageTurn = () => readStoredJson(storageKey) !== 0

/** The router numbers the entries of the browser's history. */
function historyPosition(): number | null {
  const position: unknown = (history.state as { position?: unknown } | null)?.position
  return typeof position === 'number' ? position : null
}

/** When the browser's own buttons were used, the history stands at the new page already. */
function stepsFrom(last: number | null) {
  const now = historyPosition()
  return now === null || last === null ? 0 : now - last
}

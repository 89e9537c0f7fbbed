import { watch, type TransitionProps } from 'vue'
import type { RouteMeta } from 'vue-router'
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
/** After this time, a screen copy is removed if its transition hasn't started. */
const copyTimeoutMs = 800
/** Starts the animation in pageTurn.css that turns the screen away. */
const leavingClass = 'turn-leave-active'

/** Animates navigation like turning a page. */
export function animatePageTurns() {
  const currentTab = useCurrentTab()
  const screenClass = useScreenClass()
  const isPageTurnEnabled = usePageTurnSetting()
  let position = historyPosition()

  // Wait until the next page has loaded, because the reader can use the current one until then.
  router.beforeResolve((to, from) => {
    removeCopy()
    const mode = turnMode({
      from, to, currentTab: currentTab.value, screenClass: screenClass.value,
      isEnabled: isPageTurnEnabled(), historySteps: stepsSince(position),
    })
    document.documentElement.dataset.turn = mode
    if (mode === 'off') return
    to.meta.pageTransition = turnTransition()
    if (mode !== 'still' && to.meta.layout !== from.meta.layout) prepareScreenTurn(to.meta)
  })

  router.afterEach((_to, _from, failure) => {
    // After a cancelled navigation, the browser's history is still being restored, so don't read the position.
    if (failure) return removeCopy()
    position = historyPosition()
    if (screenCopy) setTimeout(removeCopyUnlessTurning, copyTimeoutMs, screenCopy)
  })
  router.onError(() => removeCopy())
}

/** A copy of the previous screen while the layout changes. */
let screenCopy: HTMLElement | null = null

/** If the layout changes, the old screen with its tab bar is removed at once. So animate a copy of it. */
function prepareScreenTurn(meta: RouteMeta) {
  const copy = cloneScreen()
  screenCopy = copy
  const turnCopyAway = () => {
    if (!copy?.isConnected) return
    copy.classList.add(leavingClass)
    setTimeout(removeCopy, pageTurnMs, copy)
  }
  const removeOldLayoutAtOnce: TransitionProps['onLeave'] = (_layout, done) => done()
  meta.layoutTransition = { ...turnTransition(turnCopyAway), onLeave: removeOldLayoutAtOnce }
}

function removeCopyUnlessTurning(copy: HTMLElement) {
  if (!copy.classList.contains(leavingClass)) removeCopy(copy)
}

function removeCopy(copy = screenCopy) {
  copy?.remove()
  if (copy === screenCopy) screenCopy = null
}

/** Until a reader's settings have loaded, and for guests, the last reader's setting applies. */
function usePageTurnSetting() {
  const auth = useAuthStore()
  let setting = storedPageTurn()
  watch(() => auth.settings?.pageTurn, newSetting => {
    if (typeof newSetting !== 'boolean') return
    setting = newSetting
    writeStoredJson(storageKey, Number(newSetting))
  }, { immediate: true, flush: 'sync' })

  // In low windows, pages are longer than the screen, so they can't turn as a whole.
  const noTurnQuery = matchMedia('(prefers-reduced-motion: reduce), (max-width: 1099px) and (max-height: 400px)')
  return () => setting && !noTurnQuery.matches
}

const storedPageTurn = () => readStoredJson(storageKey) !== 0

/** Returns the router's number of the current history entry. */
function historyPosition(): number | null {
  const position: unknown = (history.state as { position?: unknown } | null)?.position
  return typeof position === 'number' ? position : null
}

/** Returns how far the browser's buttons have moved in the history, or 0 for links, which change it only later. */
function stepsSince(previous: number | null) {
  const current = historyPosition()
  return current === null || previous === null ? 0 : current - previous
}

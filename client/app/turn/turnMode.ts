import type { RouteLocation } from 'vue-router'
import { isTabRoot, type TabPath } from '@/router/tabs'
import { turnDirection } from '@/router/turnDirection'
import type { ScreenClass } from '@/utils/browser/screenClass'
import { isSplitSettingsPath } from '@/utils/browser/settingsSplit'

export type TurnMode = 'forward' | 'back' | 'fade' | 'still' | 'off'

type RouteInfo = Pick<RouteLocation, 'path' | 'meta' | 'matched'>

export interface Turn {
  from: RouteInfo
  to: RouteInfo
  /** The reader's section. It stays the same if they open a page that belongs to another one. */
  currentTab: TabPath | null
  screenClass: ScreenClass
  /** Whether the reader has enabled page turns. */
  isEnabled: boolean
  /** Number of history entries moved by the browser's buttons, negative for back. 0 for a new entry. */
  historySteps: number
}

/** Chooses the animation between two pages. */
export function turnMode({ from, to, currentTab, screenClass, isEnabled, historySteps }: Turn): TurnMode {
  const opensOtherSection = screenClass !== 'phone' && isTabRoot(to.path) && to.path !== currentTab
  const isBesideSettingsList = screenClass === 'wide' && [from, to].every(route => isSplitSettingsPath(route.path))
  const mustSwapInstantly = opensOtherSection || isBesideSettingsList
  if (mustSwapInstantly) return 'still'

  const isFirstPage = from.matched.length === 0
  const isTurnDisabled = !isEnabled || isFirstPage
  if (isTurnDisabled) return 'off'
  if (from.meta.pageTurn === false || to.meta.pageTurn === false) return 'fade'
  if (historySteps !== 0) return historySteps < 0 ? 'back' : 'forward'
  return turnDirection(from.path, to.path)
}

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
  /** Where the reader is, which a page opened from another section doesn't change. */
  currentTab: TabPath | null
  screenClass: ScreenClass
  /** Whether the reader wants pages to turn. */
  isEnabled: boolean
  /** How far the browser's own buttons went through the history; 0 for a step that makes a new entry. */
  steps: number
}

/** How one page gives way to the next. */
export function turnMode({ from, to, currentTab, screenClass, isEnabled, steps }: Turn): TurnMode {
  const opensOtherSection = screenClass !== 'phone' && isTabRoot(to.path) && to.path !== currentTab
  const isBesideSettingsList = screenClass === 'wide' && [from, to].every(route => isSplitSettingsPath(route.path))
  if (opensOtherSection || isBesideSettingsList) return 'still'

  const isFirstPage = from.matched.length === 0
  if (!isEnabled || isFirstPage) return 'off'
  if (from.meta.pageTurn === false || to.meta.pageTurn === false) return 'fade'
  if (steps !== 0) return steps < 0 ? 'back' : 'forward'
  return turnDirection(from.path, to.path)
}

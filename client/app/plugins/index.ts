/*
 * Starts the app's plugins strictly one after another, in the order of a single list.
 * `installStartPlugins` hands the same app to each of them and awaits its result before it calls
 * the next, so a plugin can rely on what earlier ones have finished setting up. If one throws or
 * rejects, the loop ends there: the plugins after it don't run, and the caller gets the rejection.
 */
import type { App } from 'vue'
import { animatePageTurns } from './animatePageTurns'
import { applyLocale } from './applyLocale'
import { applyTheme } from './applyTheme'
import { closeOverlayOnBack } from './closeOverlayOnBack'
import { guardRoutes } from './guardRoutes'
import { handleSessionExpiry } from './handleSessionExpiry'
import { handleUncaughtErrors } from './handleUncaughtErrors'
import { ignoreDoublePress } from './ignoreDoublePress'
import { live } from './live'
import { loadPageChunks } from './loadPageChunks'
import { refetchAfterServerError } from './refetchAfterServerError'
import { refetchOnReturn } from './refetchOnReturn'
import { restoreFocus } from './restoreFocus'
import { restoreScroll } from './restoreScroll'
import { scrollWithKeys } from './scrollWithKeys'
import { sendOnboardingAnswers } from './sendOnboardingAnswers'
import { sendPendingSignOut } from './sendPendingSignOut'
import { sendUnsentReadings } from './sendUnsentReadings'
import { setUpApi } from './setUpApi'
import { setUpPhone } from './setUpPhone'
import { startLaunch } from './startLaunch'
import { storeMotion } from './storeMotion'
import { syncDeviceTimeZone } from './syncDeviceTimeZone'

/**
 * A returned promise holds up the plugins after it until it settles, so work that may go on in the
 * background has to be started without returning it.
 */
export type StartPlugin = (app: App) => void | Promise<void>

/** Each plugin waits for the previous one. For example, `setUpPhone` restores the session that `startLaunch` needs. */
const startPlugins: StartPlugin[] = [
  ignoreDoublePress, closeOverlayOnBack, guardRoutes, loadPageChunks,
  setUpApi, handleUncaughtErrors, applyLocale, setUpPhone, startLaunch,
  animatePageTurns, restoreFocus, restoreScroll, scrollWithKeys, applyTheme, storeMotion,
  syncDeviceTimeZone, live, handleSessionExpiry, refetchOnReturn, refetchAfterServerError,
  sendOnboardingAnswers, sendUnsentReadings, sendPendingSignOut,
]

export async function installStartPlugins(app: App) {
  for (const plugin of startPlugins) await plugin(app)
}

import type { App } from 'vue'
import { closeOverlayOnBack } from './closeOverlayOnBack'
import { errors } from './errors'
import { guards } from './guards'
import { handleSessionExpiry } from './handleSessionExpiry'
import { ignoreDoublePress } from './ignoreDoublePress'
import { init } from './init'
import { launch } from './launch'
import { live } from './live'
import { loadPageChunks } from './loadPageChunks'
import { locale } from './locale'
import { native } from './native'
import { pageTurn } from './pageTurn'
import { refetchAfterServerError } from './refetchAfterServerError'
import { refetchOnReturn } from './refetchOnReturn'
import { restoreFocus } from './restoreFocus'
import { restoreScroll } from './restoreScroll'
import { scrollWithKeys } from './scrollWithKeys'
import { sendOnboardingAnswers } from './sendOnboardingAnswers'
import { sendPendingSignOut } from './sendPendingSignOut'
import { sendUnsentReadings } from './sendUnsentReadings'
import { syncDeviceTimeZone } from './syncDeviceTimeZone'
import { theme } from './theme'

export type StartPlugin = (app: App) => void | Promise<void>

/** Each plugin waits for the previous one. For example, `native` must restore the session before `launch` needs it. */
const startPlugins: StartPlugin[] = [
  ignoreDoublePress, closeOverlayOnBack, guards, loadPageChunks, init, errors, locale, native, launch,
  pageTurn, restoreFocus, restoreScroll,
  scrollWithKeys, theme, syncDeviceTimeZone, live, handleSessionExpiry, refetchOnReturn,
  refetchAfterServerError, sendOnboardingAnswers,
  sendUnsentReadings, sendPendingSignOut,
]

export async function installStartPlugins(app: App) {
  for (const plugin of startPlugins) await plugin(app)
}

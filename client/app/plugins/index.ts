import type { App } from 'vue'
import { doublePress } from './doublePress'
import { handleSessionExpiry } from './endedSession'
import { errors } from './errors'
import { guards } from './guards'
import { init } from './init'
import { launch } from './launch'
import { live } from './live'
import { locale } from './locale'
import { native } from './native'
import { overlaysFirst } from './overlaysFirst'
import { pageCode } from './pageCode'
import { pageFocus } from './pageFocus'
import { pageTurn } from './pageTurn'
import { refetchOnReturn } from './returningReader'
import { scrollKeys } from './scrollKeys'
import { restoreScroll } from './scrollPlaces'
import { theme } from './theme'
import { timeZone } from './timeZone'
import { refetchAfterServerError } from './troubledServer'
import { sendOnboardingAnswers } from './unsentAnswers'
import { sendUnsentReadings } from './unsentReadings'
import { sendPendingSignOut } from './untoldSignOut'

export type StartPlugin = (app: App) => void | Promise<void>

/** The order matters: each has finished before the next begins, so that the phone's sign-in is there for the launch. */
const startPlugins: StartPlugin[] = [
  doublePress, overlaysFirst, guards, pageCode, init, errors, locale, native, launch, pageTurn, pageFocus, restoreScroll,
  scrollKeys, theme, timeZone, live, handleSessionExpiry, refetchOnReturn, refetchAfterServerError, sendOnboardingAnswers,
  sendUnsentReadings, sendPendingSignOut,
]

export async function installStartPlugins(app: App) {
  for (const plugin of startPlugins) await plugin(app)
}

import type { App } from 'vue'
import { doublePress } from './doublePress'
import { endedSession } from './endedSession'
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
import { returningReader } from './returningReader'
import { scrollKeys } from './scrollKeys'
import { scrollPlaces } from './scrollPlaces'
import { theme } from './theme'
import { timeZone } from './timeZone'
import { troubledServer } from './troubledServer'
import { unsentAnswers } from './unsentAnswers'
import { unsentReadings } from './unsentReadings'
import { untoldSignOut } from './untoldSignOut'

export type StartPlugin = (app: App) => void | Promise<void>

/** The order matters: each has finished before the next begins, so that the phone's sign-in is there for the launch. */
const startPlugins: StartPlugin[] = [
  doublePress, overlaysFirst, guards, pageCode, init, errors, locale, native, launch, pageTurn, pageFocus, scrollPlaces,
  scrollKeys, theme, timeZone, live, endedSession, returningReader, troubledServer, unsentAnswers,
  unsentReadings, untoldSignOut,
]

export async function installStartPlugins(app: App) {
  for (const plugin of startPlugins) await plugin(app)
}

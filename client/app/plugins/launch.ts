import type { App } from 'vue'
import { waitForLaunch, type LaunchOutcome } from '@/app/launch/gate'
import { launchLayer } from '@/app/launch/layer'
import { laterLoads, preloadFirstScreens } from '@/app/launch/preload'
import { runWhenIdle } from '@/app/launch/whenIdle'
import { trackLaunch } from '@/core/launchLoads'
import { isNative } from '@/core/platform'
import { useAuthStore } from '@/stores/auth'

/** A phone starts an app, a browser opens a page: people wait longer for the one than for the other. */
const latest = { phone: 8000, browser: 3000 }

const firstFonts = [
  '400 1em Manrope', '500 1em Manrope', '600 1em Manrope',
  '500 1em "Cormorant Garamond"', '600 1em "Cormorant Garamond"', '700 1em "Cormorant Garamond"',
]

/** Decides when the launch layer gives way to the app. */
export function launch(app: App) {
  const gate = launchLayer() ? openGate() : Promise.resolve<LaunchOutcome>('open')
  trackLaunch(gate)
  app.provide('launch', gate)
}

function openGate(): Promise<LaunchOutcome> {
  for (const font of firstFonts) document.fonts.load(font).catch(() => {})

  const auth = useAuthStore()
  const gate = waitForLaunch({
    signIn: auth.load,
    preload: preloadFirstScreens,
    isOnline: () => navigator.onLine,
    now: () => performance.now(),
    latest: isNative() ? latest.phone : latest.browser,
  })
  void gate.then(outcome => {
    if (outcome === 'open' && auth.signedIn) void runWhenIdle(laterLoads())
  })
  return gate
}

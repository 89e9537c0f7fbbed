import type { App } from 'vue'
import { waitForLaunch, type LaunchOutcome } from '@/app/launch/gate'
import { launchLayer } from '@/app/launch/layer'
import { loadPage } from '@/app/launch/loadPages'
import { runWhenIdle } from '@/app/launch/whenIdle'
import { isNative } from '@/core/platform'
import { lastReaderId } from '@/core/signIn'
import { useAuthStore } from '@/stores/auth'

/** A phone starts an app, a browser opens a page: people wait longer for the one than for the other. */
const maxLaunchMs = { phone: 8000, browser: 3000 }

const firstFonts = [
  '400 1em Manrope', '500 1em Manrope', '600 1em Manrope',
  '500 1em "Cormorant Garamond"', '600 1em "Cormorant Garamond"', '700 1em "Cormorant Garamond"',
]

/** Guests have no use for it, and their first page comes sooner without. */
const loadPreload = () => import('@/app/launch/preload')

/** Decides when the launch layer gives way to the app. */
export function launch(app: App) {
  const gate = launchLayer() ? openGate() : Promise.resolve<LaunchOutcome>('open')
  app.provide('launch', gate)
}

function openGate(): Promise<LaunchOutcome> {
  for (const font of firstFonts) document.fonts.load(font).catch(() => {})

  // Whoever was here last is likely to be here again: their page comes while the server still looks them up.
  const { pathname } = window.location
  const firstPath = lastReaderId() ? '/home' : '/welcome'
  loadPage(pathname === '/' ? firstPath : pathname).catch(() => {})
  if (lastReaderId()) loadPreload().catch(() => {})

  const auth = useAuthStore()
  const gate = waitForLaunch({
    signIn: auth.load,
    preload: async () => (await loadPreload()).preloadFirstScreens(),
    isOnline: () => navigator.onLine,
    now: () => performance.now(),
    latest: isNative() ? maxLaunchMs.phone : maxLaunchMs.browser,
  })
  void gate.then(async outcome => {
    if (outcome !== 'open' || !auth.signedIn) return
    const preload = await loadPreload().catch(() => null)
    if (preload) void runWhenIdle(preload.idleTasks())
  })
  return gate
}

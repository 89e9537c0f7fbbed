import type { App } from 'vue'
import { waitForLaunch, type LaunchOutcome } from '@/app/launch/gate'
import { launchLayer } from '@/app/launch/layer'
import { loadPage } from '@/app/launch/loadPages'
import { runWhenIdle } from '@/app/launch/whenIdle'
import { isNative } from '@/core/platform'
import { lastReaderId } from '@/core/signIn'
import { useAuthStore } from '@/stores/auth'

/** The app is shown after this time, even if it is still preloading. Readers wait longer for an app than a website. */
const maxLaunchMs = { phone: 8000, browser: 3000 }

const firstFonts = [
  '400 1em Manrope', '500 1em Manrope', '600 1em Manrope',
  '500 1em "Cormorant Garamond"', '600 1em "Cormorant Garamond"', '700 1em "Cormorant Garamond"',
]

/** Loads the preloading code separately, since guests don't need it. */
const loadPreload = () => import('@/app/launch/preload')

/** Starts the launch and provides its outcome, which the launch screen waits for. */
export function startLaunch(app: App) {
  const outcome = launchLayer() ? launchApp() : Promise.resolve<LaunchOutcome>('open')
  app.provide('launch', outcome)
}

function launchApp(): Promise<LaunchOutcome> {
  for (const font of firstFonts) document.fonts.load(font).catch(() => {})
  loadFirstPageCode()

  const auth = useAuthStore()
  const launch = waitForLaunch({
    signIn: auth.load,
    preload: async () => (await loadPreload()).preloadFirstScreens(),
    isOnline: () => navigator.onLine,
    now: () => performance.now(),
    deadline: isNative() ? maxLaunchMs.phone : maxLaunchMs.browser,
  })
  void launch.then(async outcome => {
    if (outcome !== 'open' || !auth.signedIn) return
    const preload = await loadPreload().catch(() => null)
    if (preload) void runWhenIdle(preload.idleTasks())
  })
  return launch
}

/** Loads the code of the page that will probably open first, while the server still checks the session. */
function loadFirstPageCode() {
  const { pathname } = window.location
  const firstPath = lastReaderId() ? '/home' : '/welcome'
  loadPage(pathname === '/' ? firstPath : pathname).catch(() => {})
  if (lastReaderId()) loadPreload().catch(() => {})
}

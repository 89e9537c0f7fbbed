import { isNative } from '@/core/platform'

/** Hides the phone's splash screen as soon as the app has rendered. */
export function hideSplashScreen() {
  if (!isNative()) return
  requestAnimationFrame(async () => {
    try {
      const { SplashScreen } = await import('@capacitor/splash-screen')
      await SplashScreen.hide({ fadeOutDuration: 200 })
    } catch {
      // The splash screen disappears by itself after a while.
    }
  })
}

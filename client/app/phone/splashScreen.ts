import { isNative } from '@/core/platform'

/** The phone's own start picture goes as soon as the page has something to show. */
export function hideSplashScreen() {
  if (!isNative()) return
  requestAnimationFrame(async () => {
    try {
      const { SplashScreen } = await import('@capacitor/splash-screen')
      await SplashScreen.hide({ fadeOutDuration: 200 })
    } catch {
      // It leaves by itself after a while.
    }
  })
}

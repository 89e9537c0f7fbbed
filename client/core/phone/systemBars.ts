import { SystemBars, SystemBarsStyle, SystemBarType } from '@capacitor/core'
import { isAndroid, isNative } from '@/core/platform'
import { serialQueue } from '@/core/serialQueue'

const [darkBackground, lightBackground] = ['#1A0B19', '#FAF5F4']

/** Runs calls in order, so that the bars end up with the style of the latest call. */
const enqueue = serialQueue()

/** Makes the icons of the status and navigation bars light on dark pages, and dark on light ones. */
export async function styleSystemBars(isNavigationBarDark: boolean, isStatusBarDark = isNavigationBarDark) {
  if (!isNative()) return
  await enqueue(async () => {
    const { StatusBar, Style } = await import('@capacitor/status-bar')
    await StatusBar.setStyle({ style: isStatusBarDark ? Style.Dark : Style.Light })
    if (!isAndroid()) return
    const styleFor = (isBarDark: boolean) => isBarDark ? SystemBarsStyle.Dark : SystemBarsStyle.Light
    await SystemBars.setStyle({ bar: SystemBarType.NavigationBar, style: styleFor(isNavigationBarDark) })
    await SystemBars.setStyle({ bar: SystemBarType.StatusBar, style: styleFor(isStatusBarDark) })
    await StatusBar.setBackgroundColor({ color: isStatusBarDark ? darkBackground : lightBackground })
  }).catch(() => {}) // The app works without styled bars.
}

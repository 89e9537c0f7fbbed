import { SystemBars, SystemBarsStyle, SystemBarType } from '@capacitor/core'
import { isAndroid, isNative } from '@/core/platform'

const [darkBackground, lightBackground] = ['#1A0B19', '#FAF5F4']

/** Keeps the phone's own bars readable: light signs on a dark page and the other way round. */
export async function styleSystemBars(isDark: boolean, isStatusBarDark = isDark) {
  if (!isNative()) return
  try {
    const { StatusBar, Style } = await import('@capacitor/status-bar')
    await StatusBar.setStyle({ style: isStatusBarDark ? Style.Dark : Style.Light })
    if (!isAndroid()) return
    const styleFor = (isBarDark: boolean) => isBarDark ? SystemBarsStyle.Dark : SystemBarsStyle.Light
    await SystemBars.setStyle({ bar: SystemBarType.NavigationBar, style: styleFor(isDark) })
    await SystemBars.setStyle({ bar: SystemBarType.StatusBar, style: styleFor(isStatusBarDark) })
    await StatusBar.setBackgroundColor({ color: isStatusBarDark ? darkBackground : lightBackground })
  } catch {
    // The bars then stay as they are.
  }
}

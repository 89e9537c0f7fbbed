import { SystemBars, SystemBarsStyle, SystemBarType } from '@capacitor/core'
import { isAndroid, isNative } from '@/core/platform'

const [darkBackground, lightBackground] = ['#1A0B19', '#FAF5F4']

/** Keeps the phone's own bars readable: light signs on a dark page and the other way round. */
export async function styleSystemBars(dark: boolean, statusDark = dark) {
  if (!isNative()) return
  try {
    const { StatusBar, Style } = await import('@capacitor/status-bar')
    await StatusBar.setStyle({ style: statusDark ? Style.Dark : Style.Light })
    if (!isAndroid()) return
    const styleFor = (isDark: boolean) => isDark ? SystemBarsStyle.Dark : SystemBarsStyle.Light
    await SystemBars.setStyle({ bar: SystemBarType.NavigationBar, style: styleFor(dark) })
    await SystemBars.setStyle({ bar: SystemBarType.StatusBar, style: styleFor(statusDark) })
    await StatusBar.setBackgroundColor({ color: statusDark ? darkBackground : lightBackground })
  } catch {
    // The bars then stay as they are.
  }
}

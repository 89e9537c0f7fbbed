import { Capacitor } from '@capacitor/core'

const hasWindow = typeof window !== 'undefined'

export const platformName = (): string => hasWindow ? Capacitor.getPlatform() : 'web'
export const isNative = () => hasWindow && Capacitor.isNativePlatform()
export const isAndroid = () => platformName() === 'android'

let webOrigin = ''

export const setWebOrigin = (origin: string) => { webOrigin = origin.replace(/\/$/, '') }

/** Returns the origin for links that are shared. The phone app's own origin works only inside the app. */
export function webLinkOrigin(): string {
  if (!hasWindow) return webOrigin
  return (isNative() && webOrigin) || window.location.origin
}

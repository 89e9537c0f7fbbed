import { Capacitor } from '@capacitor/core'

const hasWindow = typeof window !== 'undefined'

export const platformName = (): string => hasWindow ? Capacitor.getPlatform() : 'web'
export const isNative = () => hasWindow && Capacitor.isNativePlatform()
export const isAndroid = () => platformName() === 'android'

let webOrigin = ''

export const setWebOrigin = (origin: string) => { webOrigin = origin.replace(/\/$/, '') }

/** What stands in front of links meant for other people: a phone app's own address means nothing to them. */
export function webLinkOrigin(): string {
  if (!hasWindow) return webOrigin
  return (isNative() && webOrigin) || window.location.origin
}

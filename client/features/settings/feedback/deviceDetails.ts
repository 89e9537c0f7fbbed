import { parseBrowser } from '../labels'

export interface DeviceDetails {
  appVersion: string
  os: string
  device: string
}

/** Operating system in a user agent. Android also mentions Linux, and iPhones mention a Mac. */
function systemOf(userAgent: string): string {
  const android = /Android [\d.]+/.exec(userAgent)?.[0]
  if (android) return android
  const ios = /(?:iPhone|iPad).*?OS (\d[\d_]*)/.exec(userAgent)?.[1]
  if (ios) return `iOS ${ios.replaceAll('_', '.')}`
  return /Mac OS X|Windows|Linux/.exec(userAgent)?.[0] ?? ''
}

/** Details of the device that help to reproduce a fault. */
export function deviceDetails(userAgent: string, build: string): DeviceDetails {
  const browser = parseBrowser(userAgent)
  return {
    appVersion: `Ruvo ${build}`,
    os: systemOf(userAgent),
    device: browser ? `${browser.name} ${browser.version}` : '',
  }
}

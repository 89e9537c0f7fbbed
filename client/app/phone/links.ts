import { parseDeepLink } from '@/core/shareLinks'
import { router } from '@/router'

/** Opens public bookcases whose link was tapped in another app. */
export async function openDeepLinks() {
  const { App } = await import('@capacitor/app')

  await App.addListener('appUrlOpen', ({ url }) => openLink(url))

  const launch = await App.getLaunchUrl()
  await router.isReady()
  openLink(launch?.url)
}

function openLink(url = '') {
  const path = parseDeepLink(url)
  if (path) void router.push(path)
}

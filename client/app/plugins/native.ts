import { setNativeClient, setSessionToken } from '@/core/api'
import { isNative, platformName, setWebOrigin } from '@/core/platform'
import { runtimeConfig } from '@/core/runtimeConfig'
import { readSessionToken } from '@/core/signIn'

/** Brings the phone's sign-in back, and ties the app to what the phone reports. A browser needs none of it. */
export async function native() {
  setWebOrigin(runtimeConfig().public.webOrigin)
  if (!isNative()) return

  document.documentElement.classList.add('native', `native-${platformName()}`)
  setNativeClient(true)
  setSessionToken(await readSessionToken())

  const { installPhoneListeners } = await import('@/app/phone')
  installPhoneListeners()
}

import { setNativeClient, setSessionToken } from '@/core/api'
import { isNative, platformName, setWebOrigin } from '@/core/platform'
import { runtimeConfig } from '@/core/runtimeConfig'
import { readSessionToken } from '@/core/signIn'

/** Restores the phone's sign-in session and connects the app to events of the phone. Does little in browsers. */
export async function setUpPhone() {
  setWebOrigin(runtimeConfig().public.webOrigin)
  if (!isNative()) return

  document.documentElement.classList.add('native', `native-${platformName()}`)
  setNativeClient(true)
  setSessionToken(await readSessionToken())

  const { installPhoneListeners } = await import('@/app/phone')
  installPhoneListeners()
}

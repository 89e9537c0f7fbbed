import { answerBackButton } from '@/app/phone/backButton'
import { tendKeyboard } from '@/app/phone/keyboard'
import { openLinks } from '@/app/phone/links'
import { remindOfRunningSession } from '@/app/phone/runningSession'
import { setNativeClient, setSessionToken } from '@/core/api'
import { ignoreRefusal } from '@/core/faults'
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

  // A service that fails takes only its own comfort with it, and none holds up the start.
  for (const tie of [openLinks, answerBackButton, remindOfRunningSession, tendKeyboard]) tie().catch(ignoreRefusal)
}

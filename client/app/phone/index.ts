import { ignoreApiError } from '@/core/logErrors'
import { handleBackButton } from './backButton'
import { installKeyboardListeners } from './keyboard'
import { openDeepLinks } from './links'
import { remindOfRunningSession } from './runningSession'

/** Connects the app to events of the phone. */
export function installPhoneListeners() {
  // Don't wait for the listeners. If one fails, the app works without it.
  for (const install of [openDeepLinks, handleBackButton, remindOfRunningSession, installKeyboardListeners]) {
    install().catch(ignoreApiError)
  }
}

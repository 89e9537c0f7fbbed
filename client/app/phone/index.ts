import { ignoreApiError } from '@/core/faults'
import { handleBackButton } from './backButton'
import { manageKeyboard } from './keyboard'
import { openDeepLinks } from './links'
import { remindOfRunningSession } from './runningSession'

/** Ties the app to what the phone reports. */
export function installPhoneListeners() {
  // A service that fails takes only its own comfort with it, and none holds up the start.
  for (const install of [openDeepLinks, handleBackButton, remindOfRunningSession, manageKeyboard]) {
    install().catch(ignoreApiError)
  }
}

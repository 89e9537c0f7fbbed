import { ignoreApiError } from '@/core/faults'
import { answerBackButton } from './backButton'
import { tendKeyboard } from './keyboard'
import { openLinks } from './links'
import { remindOfRunningSession } from './runningSession'

/** Ties the app to what the phone reports. */
export function answerPhone() {
  // A service that fails takes only its own comfort with it, and none holds up the start.
  for (const tie of [openLinks, answerBackButton, remindOfRunningSession, tendKeyboard]) tie().catch(ignoreApiError)
}

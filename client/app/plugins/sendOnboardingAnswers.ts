import { ignoreApiError } from '@/core/logErrors'
import { useOnboardingStore } from '@/features/auth/onboarding/draft'
import { router } from '@/router'
import { refetchNeeded } from '@/stores/events'
import { retryWhenOnline } from './retryWhenOnline'

/** Sends answers from onboarding that couldn't be saved when the account was created. */
export function sendOnboardingAnswers() {
  const onboarding = useOnboardingStore()
  // Wait while the reader is on an onboarding page, where they may still change their answers.
  const isDue = () => onboarding.hasUnsentAnswers && !router.currentRoute.value.meta.public
  retryWhenOnline(isDue, async () => {
    await onboarding.sendAnswers().catch(ignoreApiError)
    // Open pages may show the goals from before. Refresh them even after a failure: some answers may have been saved.
    void refetchNeeded.trigger()
  })
}

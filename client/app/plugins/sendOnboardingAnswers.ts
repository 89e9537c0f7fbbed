import { ignoreApiError } from '@/core/faults'
import { useOnboardingStore } from '@/features/auth/onboarding/draft'
import { router } from '@/router'
import { changedElsewhere } from '@/stores/events'
import { retryWhenOnline } from './retryWhenOnline'

/** Gives a new account what was answered in the first steps and got lost on the way. */
export function sendOnboardingAnswers() {
  const onboarding = useOnboardingStore()
  // Whoever has turned back to the steps may change more.
  const isDue = () => onboarding.hasUnsentAnswers && !router.currentRoute.value.meta.public
  retryWhenOnline(isDue, async () => {
    await onboarding.sendAnswers().catch(ignoreApiError)
    // Open pages may show the goals from before. Refresh them even after a failure: some answers may have been saved.
    void changedElsewhere.trigger()
  })
}

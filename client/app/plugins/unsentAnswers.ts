import { ignoreApiError } from '@/core/faults'
import { useOnboardingStore } from '@/features/auth/onboarding/draft'
import { router } from '@/router'
import { changedElsewhere } from '@/stores/channel'
import { retryWhenOnline } from './atEveryChance'

/** Gives a new account what was answered in the first steps and got lost on the way. */
export function sendOnboardingAnswers() {
  const onboarding = useOnboardingStore()
  // Whoever has turned back to the steps may change more.
  const isDue = () => onboarding.isDue && !router.currentRoute.value.meta.public
  retryWhenOnline(isDue, async () => {
    await onboarding.handIn().catch(ignoreApiError)
    // Open pages may show the goals from before. Refresh them even after a failure: some answers may have been saved.
    void changedElsewhere.trigger()
  })
}

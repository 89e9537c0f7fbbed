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
    const previousCount = onboarding.pendingAnswerCount
    await onboarding.sendAnswers().catch(ignoreApiError)
    // Even a failed try may have saved some answers. Open pages then still show the old goals.
    const hasSavedAny = onboarding.pendingAnswerCount < previousCount
    if (hasSavedAny) void refetchNeeded.trigger()
  })
}

import { ignoreRefusal } from '@/core/faults'
import { useOnboardingStore } from '@/features/auth/onboarding/draft'
import { router } from '@/router'
import { atEveryChance } from './atEveryChance'

/** Gives a new account what was answered in the first steps and got lost on the way. */
export function unsentAnswers() {
  const onboarding = useOnboardingStore()
  // Whoever has turned back to the steps may change more.
  const isDue = () => onboarding.isDue && !router.currentRoute.value.meta.public
  atEveryChance(isDue, () => onboarding.handIn().catch(ignoreRefusal))
}

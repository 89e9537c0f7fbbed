// @vitest-environment happy-dom
import { createPinia, setActivePinia } from 'pinia'
import { expect, test } from 'vitest'
import { effectScope, nextTick } from 'vue'
import type { CurrentUser, UserSettings } from '@contract/records'
import { useMotion } from '@/components/composables/useMotion'
import { useAuthStore } from '@/stores/auth'
import { storeMotion } from './storeMotion'

test('the last reader\'s choice of animations applies after signing out, until the next reader signs in', async () => {
  localStorage.clear()
  setActivePinia(createPinia())
  const auth = useAuthStore()
  const movesOnWelcomePage = () => effectScope().run(useMotion)?.value
  const signInAndOut = async (settings: Partial<UserSettings>) => {
    // Each value gets its own tick, because the watcher in storeMotion runs later. Set in one go,
    // only the final null would be seen and nothing stored.
    for (const me of [{ settings } as CurrentUser, null]) {
      auth.me = me
      await nextTick()
    }
  }
  storeMotion()
  expect(movesOnWelcomePage()).toBe(true)
  await signInAndOut({ motion: false })
  expect(movesOnWelcomePage()).toBe(false)
  // Settings without a motion field count as allowing animations, so this reader replaces the
  // stored '0' with '1'.
  await signInAndOut({})
  expect(movesOnWelcomePage()).toBe(true)
})

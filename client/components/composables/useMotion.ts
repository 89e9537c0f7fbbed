import { useMediaQuery } from '@vueuse/core'
import { computed, watch } from 'vue'
import { useAuthStore } from '@/stores/auth'
import { readStoredText, writeStoredText } from '@/utils/browser/storage'

/** Key of the reader's setting in the storage of the device, where it also applies after signing out. */
const storageKey = 'ruvo.motion'

/** Whether decorative animations are allowed, by the reader's settings and by the device. */
export function useMotion() {
  const auth = useAuthStore()
  const isEnabled = computed(() => auth.me ? auth.me.settings.motion !== false : readStoredText(storageKey) !== '0')
  watch(isEnabled, motion => writeStoredText(storageKey, motion ? '1' : '0'))

  const prefersReducedMotion = useMediaQuery('(prefers-reduced-motion: reduce)')
  return computed(() => isEnabled.value && !prefersReducedMotion.value)
}

import { useMediaQuery } from '@vueuse/core'
import { computed } from 'vue'
import { useAuthStore } from '@/stores/auth'
import { readStoredText } from '@/utils/browser/storage'

/** Key of the last reader's setting in the storage of the device. It applies while nobody is signed in. */
export const motionKey = 'ruvo.motion'

/** Whether decorative animations are allowed, by the reader's settings and by the device. */
export function useMotion() {
  const auth = useAuthStore()
  const isEnabled = computed(() => auth.me ? auth.me.settings.motion !== false : readStoredText(motionKey) !== '0')
  const prefersReducedMotion = useMediaQuery('(prefers-reduced-motion: reduce)')
  return computed(() => isEnabled.value && !prefersReducedMotion.value)
}

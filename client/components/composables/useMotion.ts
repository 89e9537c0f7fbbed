import { useMediaQuery } from '@vueuse/core'
import { computed, watch } from 'vue'
import { useAuthStore } from '@/stores/auth'
import { readStoredText, writeStoredText } from '@/utils/browser/storage'

/** What the reader last chose, for the pages before the sign-in. */
const storageKey = 'ruvo.motion'

/** Whether something may move for its own sake: the reader and the device both have a say. */
export function useMotion() {
  const auth = useAuthStore()
  const wanted = computed(() => auth.me ? auth.me.settings.motion !== false : readStoredText(storageKey) !== '0')
  watch(wanted, motion => writeStoredText(storageKey, motion ? '1' : '0'))

  const reduced = useMediaQuery('(prefers-reduced-motion: reduce)')
  return computed(() => wanted.value && !reduced.value)
}

import { watch } from 'vue'
import { motionKey } from '@/components/composables/useMotion'
import { useAuthStore } from '@/stores/auth'
import { writeStoredText } from '@/utils/browser/storage'

/** Stores whether the signed-in reader allows animations, since this also applies after signing out. */
export function storeMotion() {
  const auth = useAuthStore()
  watch(() => auth.settings && auth.settings.motion !== false, allowsMotion => {
    if (allowsMotion !== null) writeStoredText(motionKey, allowsMotion ? '1' : '0')
  }, { immediate: true })
}

import { computed } from 'vue'
import { useScreenClass } from '@/utils/browser/screenClass'

/** Flags for layouts that need more room than a phone has. */
export function useScreenFlags() {
  const screenClass = useScreenClass()
  return { tablet: computed(() => screenClass.value !== 'phone'), wide: computed(() => screenClass.value === 'wide') }
}

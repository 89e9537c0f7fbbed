import { computed } from 'vue'
import { useScreenClass } from '@/utils/browser/screenClass'

/** Whether there is room beside a phone's single column. */
export function useScreenFlags() {
  const screenClass = useScreenClass()
  return {
    tablet: computed(() => screenClass.value !== 'phone'),
    wide: computed(() => screenClass.value === 'wide'),
  }
}

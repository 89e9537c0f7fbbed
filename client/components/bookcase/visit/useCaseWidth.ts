import { computed, type Ref } from 'vue'
import { useInnerSize } from '@/components/composables/useInnerSize'
import { caseSize } from '@/utils/bookcase/bookcaseGeometry'
import { useScreenClass } from '@/utils/browser/screenClass'

/** Width of a case that fills its parent. On phones it is fixed, unless the screen is narrower. */
export function useCaseWidth(parent: Readonly<Ref<HTMLElement | null>>, phoneWidth: number) {
  const screenClass = useScreenClass()
  const { width, height } = useInnerSize(parent)
  return computed(() => {
    const isMeasured = width.value > 0 && height.value > 0
    if (!isMeasured) return phoneWidth
    if (screenClass.value === 'phone') return Math.min(phoneWidth, Math.floor(width.value))
    return caseSize(width.value, height.value).w
  })
}

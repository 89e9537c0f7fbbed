import { computed, type Ref } from 'vue'
import { useInnerSize } from '@/components/composables/useInnerSize'
import { caseSize } from '@/utils/bookcase/bookcaseGeometry'
import { useScreenClass } from '@/utils/browser/screenClass'

/** Width of a case that fills its parent. On phones it is fixed, unless the screen is narrower. */
export function useCaseWidth(place: Readonly<Ref<HTMLElement | null>>, onPhones: number) {
  const screenClass = useScreenClass()
  const { width, height } = useInnerSize(place)
  return computed(() => {
    if (width.value === 0 || height.value === 0) return onPhones
    return screenClass.value === 'phone'
      ? Math.min(onPhones, Math.floor(width.value))
      : caseSize(width.value, height.value).w
  })
}

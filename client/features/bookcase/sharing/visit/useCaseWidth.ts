import { useElementSize } from '@vueuse/core'
import { computed, type Ref } from 'vue'
import { caseSize } from '@/utils/bookcaseGeometry'
import { useScreenClass } from '@/utils/screenClass'

/** How wide a case is drawn that fills its place; phones have one width. */
export function useCaseWidth(place: Readonly<Ref<HTMLElement | null>>, onPhones: number) {
  const screenClass = useScreenClass()
  const { width, height } = useElementSize(place)
  return computed(() => {
    const isMeasured = width.value > 0 && height.value > 0
    return screenClass.value === 'phone' || !isMeasured ? onPhones : caseSize(width.value, height.value).w
  })
}

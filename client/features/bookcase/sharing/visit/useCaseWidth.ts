import { useElementSize } from '@vueuse/core'
import { computed, type Ref } from 'vue'
import { caseSize } from '@/utils/bookcaseGeometry'
import { useScreenClass } from '@/utils/screenClass'

/** How wide a case is drawn that fills its place; phones have one width. */
export function useCaseWidth(place: Readonly<Ref<HTMLElement | null>>, onPhones: number) {
  const screenClass = useScreenClass()
  const { width, height } = useElementSize(place)
  return computed(() => screenClass.value === 'phone' || !place.value ? onPhones : caseSize(width.value, height.value).w)
}

import { useResizeObserver } from '@vueuse/core'
import { onMounted, ref, type Ref } from 'vue'

/** Content size of an element in pixels. It is measured before the first frame, to avoid a layout shift. */
export function useInnerSize(element: Readonly<Ref<HTMLElement | null>>) {
  const width = ref(0)
  const height = ref(0)

  function updateSize() {
    width.value = element.value?.clientWidth ?? 0
    height.value = element.value?.clientHeight ?? 0
  }
  onMounted(updateSize)
  useResizeObserver(element, updateSize)

  return { width, height }
}

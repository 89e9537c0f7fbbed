import { useResizeObserver } from '@vueuse/core'
import { nextTick, onMounted, ref, watch, type Ref } from 'vue'
import { caseSize, referenceCaseWidth } from '@/utils/bookcase/bookcaseGeometry'
import { useScreenClass } from '@/utils/browser/screenClass'

type ElementRef = Readonly<Ref<HTMLElement | null>>

/** Width of the column beside the case on wide screens, including the gap. */
const besideTheCase = 352

/** Calculates the size of a case that fits its area. */
export function useFittedCaseSize(body: ElementRef, area: ElementRef) {
  const screenClass = useScreenClass()
  const box = ref(caseSize(referenceCaseWidth))

  function measure() {
    if (!body.value || !area.value) return
    const { clientWidth, clientHeight } = area.value
    const size = {
      phone: () => caseSize(clientWidth),
      tablet: () => caseSize(clientWidth, clientHeight),
      wide: () => caseSize(innerWidth(body.value as HTMLElement) - besideTheCase, clientHeight),
    }[screenClass.value]()
    if (size.w !== box.value.w || size.h !== box.value.h) box.value = size
  }

  onMounted(measure)
  useResizeObserver([body, area], measure)
  watch(screenClass, async () => {
    await nextTick()
    requestAnimationFrame(measure)
  })

  return box
}

function innerWidth(element: HTMLElement): number {
  const { paddingLeft, paddingRight } = getComputedStyle(element)
  return element.clientWidth - parseFloat(paddingLeft) - parseFloat(paddingRight)
}

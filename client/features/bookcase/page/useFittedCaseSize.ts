import { useResizeObserver } from '@vueuse/core'
import { nextTick, onMounted, ref, watch, type Ref } from 'vue'
import { caseSize, referenceCaseWidth } from '@/utils/bookcase/bookcaseGeometry'
import { useScreenClass, type ScreenClass } from '@/utils/browser/screenClass'

type ElementRef = Readonly<Ref<HTMLElement | null>>

/** Width of the column beside the case on wide screens, including the gap. */
const columnWidth = 352

/** Calculates the size of a case that fits its area. */
export function useFittedCaseSize(body: ElementRef, area: ElementRef) {
  const screenClass = useScreenClass()
  const fittedSize = ref(caseSize(referenceCaseWidth))

  function updateFittedSize() {
    if (!body.value || !area.value) return
    const size = sizeFor(screenClass.value, body.value, area.value)
    const hasChanged = size.w !== fittedSize.value.w || size.h !== fittedSize.value.h
    if (hasChanged) fittedSize.value = size
  }

  onMounted(updateFittedSize)
  useResizeObserver([body, area], updateFittedSize)
  watch(screenClass, async () => {
    await nextTick()
    requestAnimationFrame(updateFittedSize)
  })

  return fittedSize
}

/** Returns the largest size at which a case fits. On phones, only the width is limited, since the page scrolls. */
function sizeFor(screenClass: ScreenClass, body: HTMLElement, { clientWidth, clientHeight }: HTMLElement) {
  switch (screenClass) {
    case 'phone': return caseSize(clientWidth)
    case 'tablet': return caseSize(clientWidth, clientHeight)
    case 'wide': return caseSize(innerWidth(body) - columnWidth, clientHeight)
  }
}

function innerWidth(element: HTMLElement): number {
  const { paddingLeft, paddingRight } = getComputedStyle(element)
  return element.clientWidth - parseFloat(paddingLeft) - parseFloat(paddingRight)
}

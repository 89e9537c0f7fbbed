import { useEventListener, useTimeoutFn } from '@vueuse/core'
import { shallowRef, watch, type Ref } from 'vue'
import type { ExclusionBox } from '@/components/share/engine/background'

/** Duration of the slide animation in milliseconds. */
const turn = 300

/** Measures the areas of text on the current slide. */
export function useTextBoxes(page: Readonly<Ref<HTMLElement | null>>, slide: () => unknown) {
  const boxes = shallowRef<ExclusionBox[]>([])
  const { start: measure } = useTimeoutFn(() => { boxes.value = page.value ? boxesIn(page.value) : [] }, turn)
  watch(slide, () => measure())
  useEventListener('resize', () => measure())
  return boxes
}

function boxesIn(page: HTMLElement): ExclusionBox[] {
  const texts = document.createTreeWalker(page, NodeFilter.SHOW_TEXT)
  const range = document.createRange()
  const boxes: ExclusionBox[] = []
  while (texts.nextNode()) {
    range.selectNodeContents(texts.currentNode)
    for (const { x, y, width: w, height: h } of range.getClientRects()) boxes.push({ x, y, w, h })
  }
  return boxes
}

/*
 * Finds the rectangles that text covers on a slide, in viewport coordinates, for a background that
 * has to keep clear of them. The timer starts on setup and again whenever the slide changes or the
 * window is resized. Until it ends, the previous boxes stay in place.
 */
import { useEventListener, useTimeoutFn } from '@vueuse/core'
import { shallowRef, watch, type Ref } from 'vue'
import type { ExclusionBox } from '@/components/share/engine/background'

const slideAnimationMs = 300

/** Measures the areas of text on the current slide. */
export function useTextBoxes(page: Readonly<Ref<HTMLElement | null>>, slide: () => unknown) {
  const boxes = shallowRef<ExclusionBox[]>([])
  const { start: measureAfterAnimation } = useTimeoutFn(() => {
    boxes.value = page.value ? textBoxesIn(page.value) : []
  }, slideAnimationMs)
  watch(slide, () => measureAfterAnimation())
  useEventListener('resize', () => measureAfterAnimation())
  return boxes
}

function textBoxesIn(page: HTMLElement): ExclusionBox[] {
  const textNodes = document.createTreeWalker(page, NodeFilter.SHOW_TEXT)
  const range = document.createRange()
  const boxes: ExclusionBox[] = []
  while (textNodes.nextNode()) {
    // A range around the text gives a rectangle for each line, so wrapped text doesn't claim the
    // space beside its short lines.
    range.selectNodeContents(textNodes.currentNode)
    for (const { x, y, width: w, height: h } of range.getClientRects()) boxes.push({ x, y, w, h })
  }
  return boxes
}

import { computed, onBeforeUnmount, onMounted, ref, type ComputedRef } from 'vue'

const perFrame = 2

/**
 * Draws the picture first and then a few books a frame, so that a case which comes into being beside another never
 * holds up what moves there.
 */
export function useGradualBooks<Book>(books: ComputedRef<Book[]>, isGradual: boolean): ComputedRef<Book[]> {
  const drawn = ref(isGradual ? 0 : Infinity)
  let frame = 0

  const inNextFrame = (step: () => void) => { frame = requestAnimationFrame(step) }
  function drawMore() {
    // Once all are there, whatever else comes to stand here is seen at once.
    drawn.value = drawn.value < books.value.length ? drawn.value + perFrame : Infinity
    if (drawn.value < Infinity) inNextFrame(drawMore)
  }
  onMounted(() => { if (isGradual) inNextFrame(() => inNextFrame(drawMore)) })
  onBeforeUnmount(() => cancelAnimationFrame(frame))

  return computed(() => books.value.slice(0, drawn.value))
}

import { computed, onBeforeUnmount, onMounted, ref, type ComputedRef } from 'vue'

const perFrame = 2

/** Cases that are still adding books. Only one of them does so in each frame. */
const unfinished = new Set<() => void>()
let isFilling = false
let isTaken = false

/** Leaves the next frame to other work. */
export const skipNextFrame = () => { isTaken = true }

function scheduleDrawing(drawMore: () => void) {
  unfinished.add(drawMore)
  if (!isFilling) requestAnimationFrame(fillOne)
  isFilling = true
}

function fillOne() {
  const [drawMore] = unfinished
  if (!isTaken) drawMore?.()
  isTaken = false
  isFilling = unfinished.size > 0
  if (isFilling) requestAnimationFrame(fillOne)
}

/**
 * Adds a few books per frame to a case that isn't visible yet, so that rendering it doesn't interrupt the animation of
 * the visible one.
 */
export function useGradualBooks<Book>(books: ComputedRef<Book[]>, isGradual: boolean): ComputedRef<Book[]> {
  const drawn = ref(isGradual ? 0 : Infinity)

  function drawMore() {
    drawn.value += perFrame
    if (drawn.value < books.value.length) return
    // Books that are added later appear at once.
    drawn.value = Infinity
    unfinished.delete(drawMore)
  }
  onMounted(() => {
    if (!isGradual) return
    skipNextFrame()
    scheduleDrawing(drawMore)
  })
  onBeforeUnmount(() => unfinished.delete(drawMore))

  return computed(() => books.value.slice(0, drawn.value))
}

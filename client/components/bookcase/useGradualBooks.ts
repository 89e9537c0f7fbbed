import { computed, onBeforeUnmount, onMounted, ref, type ComputedRef } from 'vue'

const perFrame = 2

/** The cases that are being filled; a frame has room for one of them. */
const unfinished = new Set<() => void>()
let isFilling = false
let isTaken = false

/** Something else has to be done before the next frame: the filling waits for a later one. */
export const skipNextFrame = () => { isTaken = true }

function fill(drawMore: () => void) {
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
 * Draws the picture first and then a few books a frame, so that a case which comes into being beside another never
 * holds up what moves there.
 */
export function useGradualBooks<Book>(books: ComputedRef<Book[]>, isGradual: boolean): ComputedRef<Book[]> {
  const drawn = ref(isGradual ? 0 : Infinity)

  function drawMore() {
    drawn.value += perFrame
    if (drawn.value < books.value.length) return
    // Whatever else comes to stand here is seen at once.
    drawn.value = Infinity
    unfinished.delete(drawMore)
  }
  onMounted(() => {
    if (!isGradual) return
    skipNextFrame()
    fill(drawMore)
  })
  onBeforeUnmount(() => unfinished.delete(drawMore))

  return computed(() => books.value.slice(0, drawn.value))
}

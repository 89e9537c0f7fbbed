import { computed, onBeforeUnmount, onMounted, ref, type ComputedRef } from 'vue'

const booksPerFrame = 2

/** Functions that add more books to unfinished cases. Only one of them is called in each frame. */
const frameQueue = new Set<() => void>()
let isFrameRequested = false
let isFrameTaken = false

/** Adds no books in the next frame, so that it has time for other work. */
export const leaveNextFrameFree = () => { isFrameTaken = true }

function joinFrameQueue(addBooks: () => void) {
  frameQueue.add(addBooks)
  if (!isFrameRequested) requestAnimationFrame(fillOneCase)
  isFrameRequested = true
}

function fillOneCase() {
  const [addBooks] = frameQueue
  if (!isFrameTaken) addBooks?.()
  isFrameTaken = false
  isFrameRequested = frameQueue.size > 0
  if (isFrameRequested) requestAnimationFrame(fillOneCase)
}

/**
 * Adds a few books per frame to a case that isn't visible yet, so that rendering it doesn't interrupt the animation of
 * the visible one.
 */
export function useGradualBooks<Book>(books: ComputedRef<Book[]>, isGradual: boolean): ComputedRef<Book[]> {
  const allBooks = Infinity
  const renderedCount = ref(isGradual ? 0 : allBooks)
  const leaveFrameQueue = () => frameQueue.delete(addBooks)

  function addBooks() {
    renderedCount.value += booksPerFrame
    if (renderedCount.value < books.value.length) return
    // Books that are added later appear at once.
    renderedCount.value = allBooks
    leaveFrameQueue()
  }
  onMounted(() => {
    if (!isGradual) return
    leaveNextFrameFree()
    joinFrameQueue(addBooks)
  })
  onBeforeUnmount(leaveFrameQueue)

  return computed(() => books.value.slice(0, renderedCount.value))
}

import { computed, onBeforeUnmount, onMounted, ref, type ComputedRef } from 'vue'

const booksPerFrame = 2

/** Functions that add more books to unfinished cases. Only one of them is called in each frame. */
const bookAdders = new Set<() => void>()
let isFrameRequested = false
let isFrameTaken = false

/** Leaves the next frame to other work. */
export const skipNextFrame = () => { isFrameTaken = true }

function addBooksInNextFrames(addBooks: () => void) {
  bookAdders.add(addBooks)
  if (!isFrameRequested) requestAnimationFrame(fillOneCase)
  isFrameRequested = true
}

function fillOneCase() {
  const [addBooks] = bookAdders
  if (!isFrameTaken) addBooks?.()
  isFrameTaken = false
  isFrameRequested = bookAdders.size > 0
  if (isFrameRequested) requestAnimationFrame(fillOneCase)
}

/**
 * Adds a few books per frame to a case that isn't visible yet, so that rendering it doesn't interrupt the animation of
 * the visible one.
 */
export function useGradualBooks<Book>(books: ComputedRef<Book[]>, isGradual: boolean): ComputedRef<Book[]> {
  const allBooks = Infinity
  const renderedCount = ref(isGradual ? 0 : allBooks)
  const stopAddingBooks = () => bookAdders.delete(addBooks)

  function addBooks() {
    renderedCount.value += booksPerFrame
    if (renderedCount.value < books.value.length) return
    // Books that are added later appear at once.
    renderedCount.value = allBooks
    stopAddingBooks()
  }
  onMounted(() => {
    if (!isGradual) return
    skipNextFrame()
    addBooksInNextFrames(addBooks)
  })
  onBeforeUnmount(stopAddingBooks)

  return computed(() => books.value.slice(0, renderedCount.value))
}

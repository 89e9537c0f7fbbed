/*
 * Compares the positions of visible books before and after an update of the component, and
 * animates those that moved. Both hooks share one map, which is replaced before each update.
 */
import { onBeforeUpdate, onUpdated, type Ref } from 'vue'
import { prefersReducedMotion, settle } from '@/utils/browser/motion'

/** Animates books that make room for a lifted one. */
export function useSlideToSlots(root: Readonly<Ref<HTMLElement | null>>, isActive: () => boolean) {
  let positionsBefore = new Map<string, { x: number, y: number }>()

  const visibleBooks = () => [...root.value?.querySelectorAll<HTMLElement>('.book:not(.unseen)') ?? []]
  const idOf = (book: HTMLElement) => book.dataset.id ?? ''
  const positionOf = ({ offsetLeft: x, offsetTop: y }: HTMLElement) => ({ x, y })

  onBeforeUpdate(() => {
    // While inactive, the map stays empty, which makes `onUpdated` return early.
    positionsBefore = new Map(isActive() ? visibleBooks().map(book => [idOf(book), positionOf(book)]) : [])
  })

  onUpdated(() => {
    if (positionsBefore.size === 0) return
    for (const book of visibleBooks()) {
      const before = positionsBefore.get(idOf(book))
      // A book that wasn't visible before has no position to start from.
      if (!before) continue
      const { x, y } = positionOf(book)
      const hasMoved = before.x !== x || before.y !== y
      // A book that moved from x 40 to 100 gets -60, so its slide starts at the old place.
      if (hasMoved) animateMove(book, before.x - x, before.y - y)
    }
  })
}

const fadeIn: Keyframe[] = [{ opacity: 0 }, { opacity: 1 }]
/**
 * The book stays invisible for the first half, 100 of the 200 ms.
 */
const fadeInLate: Keyframe[] = [{ opacity: 0 }, { opacity: 0, offset: 0.5 }, { opacity: 1 }]

function animateMove(book: HTMLElement, fromX: number, fromY: number) {
  if (prefersReducedMotion()) {
    book.animate(fadeIn, { duration: 100, easing: settle })
    return
  }
  const isFromOtherShelf = Math.abs(fromY) > 2
  const slide = [{ transform: `translate(${fromX}px, ${fromY}px)` }, { transform: 'none' }]
  book.animate(isFromOtherShelf ? fadeInLate : slide, { duration: 200, easing: settle })
}

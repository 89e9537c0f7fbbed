import { onBeforeUpdate, onUpdated, type Ref } from 'vue'
import { prefersReducedMotion, settle } from '@/utils/browser/motion'

/** Animates books that make room for a lifted one. */
export function useSlideToSlots(root: Readonly<Ref<HTMLElement | null>>, isActive: () => boolean) {
  let places = new Map<string, { x: number, y: number }>()

  const books = () => [...root.value?.querySelectorAll<HTMLElement>('.book:not(.unseen)') ?? []]
  const placeOf = ({ offsetLeft: x, offsetTop: y }: HTMLElement) => ({ x, y })

  onBeforeUpdate(() => {
    places = new Map(isActive() ? books().map(book => [book.dataset.id ?? '', placeOf(book)]) : [])
  })

  onUpdated(() => {
    if (places.size === 0) return
    for (const book of books()) {
      const before = places.get(book.dataset.id ?? '')
      if (!before) continue
      const { x, y } = placeOf(book)
      if (before.x !== x || before.y !== y) move(book, before.x - x, before.y - y)
    }
  })
}

function move(book: HTMLElement, dx: number, dy: number) {
  const reduced = prefersReducedMotion()
  const isOnOtherShelf = Math.abs(dy) > 2
  const frames = reduced
    ? [{ opacity: 0 }, { opacity: 1 }]
    : isOnOtherShelf
      ? [{ opacity: 0 }, { opacity: 0, offset: 0.5 }, { opacity: 1 }]
      : [{ transform: `translate(${dx}px, ${dy}px)` }, { transform: 'none' }]
  book.animate(frames, { duration: reduced ? 100 : 200, easing: settle })
}

import { computed, onBeforeUnmount, onMounted, ref, type ComputedRef } from 'vue'
import type { PlacedBook } from '@/utils/bookcaseCases'
import { shelfOfSlot } from '@/utils/bookcasePlaces'

const allShelves = 3

/**
 * Draws the picture first and then a shelf a frame, so that a case which comes into being beside another never holds up
 * what moves there.
 */
export function useGradualShelves(books: () => PlacedBook[], isGradual: boolean): ComputedRef<PlacedBook[]> {
  const shelves = ref(isGradual ? -1 : allShelves)
  let frame = 0

  function drawNext() {
    if (shelves.value === allShelves) return
    frame = requestAnimationFrame(() => {
      shelves.value++
      drawNext()
    })
  }
  onMounted(drawNext)
  onBeforeUnmount(() => cancelAnimationFrame(frame))

  return computed(() => shelves.value === allShelves
    ? books()
    : books().filter(({ slot }) => shelfOfSlot(slot) < shelves.value))
}

import { useResizeObserver } from '@vueuse/core'
import { storeToRefs } from 'pinia'
import { computed, type Ref } from 'vue'
import { useShelfStore } from '@/stores/bookcase'
import { readStored, writeStored } from '@/utils/browser/storage'

const storageKey = 'ruvo.shelfRows'

/** How high the shelves stood last time, in pixels: until all are there, what lies below them keeps its place. */
export function useKeptRows(shelves: Readonly<Ref<HTMLElement | null>>) {
  const { customKnown } = storeToRefs(useShelfStore())
  const last = readStored<unknown>(storageKey)

  useResizeObserver(shelves, () => {
    if (customKnown.value && shelves.value) writeStored(storageKey, shelves.value.offsetHeight)
  })
  return computed(() => customKnown.value || typeof last !== 'number' ? undefined : `${last}px`)
}

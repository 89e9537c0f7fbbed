import { useResizeObserver } from '@vueuse/core'
import { storeToRefs } from 'pinia'
import { computed, type Ref } from 'vue'
import { useShelfStore } from '@/stores/bookcase'
import { readStoredJson, writeStoredJson } from '@/utils/browser/storage'

const storageKey = 'ruvo.shelfRows'

/** Remembers the height of the shelf tabs, to avoid a layout shift until the custom shelves have loaded. */
export function useRememberedHeight(shelves: Readonly<Ref<HTMLElement | null>>) {
  const { customLoaded } = storeToRefs(useShelfStore())
  const storedHeight = readStoredJson<unknown>(storageKey)

  useResizeObserver(shelves, () => {
    if (customLoaded.value && shelves.value) writeStoredJson(storageKey, shelves.value.offsetHeight)
  })
  return computed(() => {
    const isNeeded = !customLoaded.value && typeof storedHeight === 'number'
    return isNeeded ? `${storedHeight}px` : undefined
  })
}

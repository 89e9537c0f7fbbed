import { storeToRefs } from 'pinia'
import { onBeforeUnmount, onMounted, watch, type Ref } from 'vue'
import { useSearchStore } from '@/stores/search'

/** Scroll position of the results when the page was left. */
let lastPosition = { searched: '', top: 0 }

/** Scrolls new results to the top, and restores the position when the reader returns from a book. */
export function useResultsScroll(list: Readonly<Ref<HTMLElement | null>>) {
  const { searched, genre, langs } = storeToRefs(useSearchStore())

  onMounted(() => { if (lastPosition.searched === searched.value) list.value?.scrollTo(0, lastPosition.top) })
  onBeforeUnmount(() => { lastPosition = { searched: searched.value, top: list.value?.scrollTop ?? 0 } })
  watch([searched, genre, langs], () => list.value?.scrollTo(0, 0), { flush: 'post' })
}

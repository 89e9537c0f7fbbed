import { storeToRefs } from 'pinia'
import { onBeforeUnmount, onMounted, watch, type Ref } from 'vue'
import { useSearchStore } from '@/stores/search'

/** Where the reader was in the results when they left the page. */
let left = { searched: '', top: 0 }

/** New results are read from their beginning; whoever comes back from a book goes on where they were. */
export function useResultsScroll(list: Readonly<Ref<HTMLElement | null>>) {
  const { searched, genre, langs } = storeToRefs(useSearchStore())

  onMounted(() => { if (left.searched === searched.value) list.value?.scrollTo(0, left.top) })
  onBeforeUnmount(() => { left = { searched: searched.value, top: list.value?.scrollTop ?? 0 } })
  watch([searched, genre, langs], () => list.value?.scrollTo(0, 0), { flush: 'post' })
}

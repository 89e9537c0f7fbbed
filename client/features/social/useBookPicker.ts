import { until } from '@vueuse/core'
import { ref, type Ref } from 'vue'

/** Whether the book picker is open. It opens by itself after loading, unless a book is chosen or named in the URL. */
export function useBookPicker(pageData: Ref<unknown>, chosenBook: Ref<unknown>, isBookRequested: boolean) {
  const isPickingBook = ref(false)
  async function openAfterLoading() {
    await until(() => !!pageData.value).toBe(true)
    isPickingBook.value = !chosenBook.value
  }
  if (!isBookRequested) void openAfterLoading()
  return isPickingBook
}

import { until } from '@vueuse/core'
import { ref, type Ref } from 'vue'

/** Whether the book picker is open. It opens by itself once the friends have loaded, unless there is a book already. */
export function useBookPicker(friends: Ref<unknown>, book: Ref<unknown>, isBookRequested: boolean) {
  const isPickingBook = ref(false)
  async function openAfterLoading() {
    await until(() => !!friends.value).toBe(true)
    isPickingBook.value = !book.value
  }
  if (!isBookRequested) void openAfterLoading()
  return isPickingBook
}

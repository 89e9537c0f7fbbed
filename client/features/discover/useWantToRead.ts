import { computed } from 'vue'
import type { Book } from '@contract/records'
import { useTopicWarnings } from '@/components/composables/useTopicWarnings'
import { useDiscoverStore } from '@/stores/discover'
import { isSecondPress } from '@/utils/browser/isSecondPress'

/** Adds a book to the TBR or removes it. Books on other shelves have no such button. */
export function useWantToRead(book: () => Book) {
  const discover = useDiscoverStore()
  const { warnAfterAdding } = useTopicWarnings()
  const isOnTbr = computed(() => discover.isAdded(book().id))
  const isOnOtherShelf = computed(() => discover.isOnOtherShelf(book().id))

  async function toggleWant(event: MouseEvent) {
    if (isSecondPress(event)) return
    const toggledBook = book() // The button may get another book meanwhile.
    await discover.toggleWant(toggledBook)
    if (discover.isAdded(toggledBook.id)) warnAfterAdding(toggledBook)
  }

  return { isOnTbr, isOnOtherShelf, toggleWant }
}

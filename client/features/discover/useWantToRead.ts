import { computed } from 'vue'
import type { Book } from '@contract/records'
import { useTopicWarnings } from '@/components/composables/useTopicWarnings'
import { useDiscoverStore } from '@/stores/discover'
import { isSecondPress } from '@/utils/browser/isSecondPress'

/** A button that puts a book on the want-to-read pile, and takes it off again. A book that was begun has none. */
export function useWantToRead(book: () => Book) {
  const discover = useDiscoverStore()
  const { warnAfterAdding } = useTopicWarnings()
  const onList = computed(() => discover.isAdded(book().id))
  const isBegun = computed(() => discover.isOnOtherShelf(book().id))

  async function press(event: MouseEvent) {
    if (isSecondPress(event)) return
    const pressed = book()
    await discover.toggleWant(pressed)
    if (discover.isAdded(pressed.id)) warnAfterAdding(pressed)
  }

  return { onList, isBegun, press }
}

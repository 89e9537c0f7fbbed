import { computed } from 'vue'
import type { Book } from '@contract/records'
import { useTopicWarnings } from '@/components/composables/useTopicWarnings'
import { useDiscoverStore } from '@/stores/discover'
import { isSecondPress } from '@/utils/browser/isSecondPress'

/** A button that puts a book on the want-to-read pile, and takes it off again. */
export function useWant(book: () => Book) {
  const discover = useDiscoverStore()
  const { warnOfAdded } = useTopicWarnings()
  const onList = computed(() => discover.isAdded(book().id))

  async function press(event: MouseEvent) {
    if (isSecondPress(event)) return
    const pressed = book()
    await discover.toggleWant(pressed)
    if (discover.isAdded(pressed.id)) warnOfAdded(pressed)
  }

  return { onList, press }
}

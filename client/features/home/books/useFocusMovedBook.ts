import { nextTick, watch } from 'vue'
import type { UserBook } from '@contract/records'

export const homeCheckboxId = ({ id }: UserBook) => `home-check-${id}`

/** A book that goes to the other list takes the focus along; what goes altogether leaves it to the first book. */
export function useFocusMovedBook(onHome: () => readonly UserBook[]) {
  watch(onHome, async () => {
    const focused = document.activeElement
    if (!focused?.closest('[role="dialog"]')) return
    await nextTick()
    if (focused.isConnected) return
    const [firstBook] = onHome()
    const movedCheckbox = document.getElementById(focused.id)
    const next = movedCheckbox ?? (firstBook && document.getElementById(homeCheckboxId(firstBook)))
    next?.focus({ preventScroll: true })
    // Who looks at the list sees it move, who goes by keyboard has to see where they are.
    if (next?.matches(':focus-visible')) next.scrollIntoView({ block: 'nearest' })
  })
}

import { nextTick, watch } from 'vue'
import type { UserBook } from '@contract/records'

export const homeCheckboxId = ({ id }: UserBook) => `home-check-${id}`

/** Keeps the focus on a book that moves to the other list. If the focused book disappears, focuses the first one. */
export function useFocusMovedBook(onHome: () => readonly UserBook[]) {
  watch(onHome, async () => {
    const focused = document.activeElement
    if (!focused?.closest('[role="dialog"]')) return
    await nextTick()
    if (focused.isConnected) return
    const [firstBook] = onHome()
    const movedCheckbox = document.getElementById(focused.id)
    const checkbox = movedCheckbox ?? (firstBook && document.getElementById(homeCheckboxId(firstBook)))
    checkbox?.focus({ preventScroll: true })
    // Scroll only for keyboard users, who need to see the focused element.
    if (checkbox?.matches(':focus-visible')) checkbox.scrollIntoView({ block: 'nearest' })
  })
}

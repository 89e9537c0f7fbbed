const inRow: Partial<Record<string, number>> = { ArrowRight: 1, ArrowLeft: -1 }
const inList: typeof inRow = { ...inRow, ArrowDown: 1, ArrowUp: -1 }

/**
 * Moves the focus with the arrow keys between radio buttons or tabs, without selecting them. For tabs, only left and
 * right do so, and up and down scroll the page.
 */
export function moveFocusWithArrows(event: KeyboardEvent) {
  const group = event.currentTarget
  if (!(group instanceof HTMLElement)) return
  const step = (group.getAttribute('role') === 'tablist' ? inRow : inList)[event.key]
  const choices = [...group.querySelectorAll<HTMLElement>('[role="radio"], [role="tab"]')]
  const from = choices.findIndex(choice => choice === document.activeElement)
  if (!step || from < 0) return
  event.preventDefault()
  choices.at((from + step) % choices.length)?.focus()
}

const inRow: Partial<Record<string, number>> = { ArrowRight: 1, ArrowLeft: -1 }
const inList: typeof inRow = { ...inRow, ArrowDown: 1, ArrowUp: -1 }

/**
 * For radio buttons and tabs that act as soon as they are pressed: the arrow keys only walk from one to the next. Tabs
 * stand in a row: up and down go on scrolling the page.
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

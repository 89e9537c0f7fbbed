const tabSteps: Partial<Record<string, number>> = { ArrowRight: 1, ArrowLeft: -1 }
const radioSteps: typeof tabSteps = { ...tabSteps, ArrowDown: 1, ArrowUp: -1 }

/**
 * Moves the focus with the arrow keys between radio buttons or tabs, without selecting them. In tabs, only left and
 * right move the focus. Up and down scroll the page.
 */
export function moveFocusWithArrows(event: KeyboardEvent) {
  const group = event.currentTarget
  if (!(group instanceof HTMLElement)) return
  const steps = group.getAttribute('role') === 'tablist' ? tabSteps : radioSteps
  const step = steps[event.key]
  const choices = [...group.querySelectorAll<HTMLElement>('[role="radio"], [role="tab"]')]
  const focusedIndex = choices.findIndex(choice => choice === document.activeElement)
  if (!step || focusedIndex < 0) return
  event.preventDefault()
  const nextIndex = (focusedIndex + step + choices.length) % choices.length
  choices[nextIndex]?.focus()
}

const steps: Partial<Record<string, number>> = { ArrowDown: 1, ArrowRight: 1, ArrowUp: -1, ArrowLeft: -1 }

/** For radio buttons that act as soon as they are pressed: the arrow keys only walk from one to the next. */
export function walkRadios(event: KeyboardEvent) {
  const step = steps[event.key]
  const group = event.currentTarget
  if (!step || !(group instanceof HTMLElement)) return
  const radios = [...group.querySelectorAll<HTMLElement>('[role="radio"]')]
  const from = radios.findIndex(radio => radio === document.activeElement)
  if (from < 0) return
  event.preventDefault()
  radios.at((from + step) % radios.length)?.focus()
}

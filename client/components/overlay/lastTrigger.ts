const controls = 'button, a, input, [role="button"], [tabindex]'
const maxPressAgeMs = 1500

let lastPress: { element: Element, at: number } | null = null

if (typeof window !== 'undefined') {
  window.addEventListener('pointerdown', event => {
    const element = event.target instanceof Element ? event.target.closest(controls) : null
    lastPress = element && { element, at: event.timeStamp }
  }, { capture: true })
}

/** Returns the control that was used last. Overlays open beside it and return the focus to it. */
export function lastTriggerElement(): HTMLElement | null {
  const isRecent = lastPress && performance.now() - lastPress.at < maxPressAgeMs
  if (isRecent && lastPress?.element.isConnected) return lastPress.element as HTMLElement
  const focused = document.activeElement
  return focused instanceof HTMLElement && focused !== document.body ? focused : null
}

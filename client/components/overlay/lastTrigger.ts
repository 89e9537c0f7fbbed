const pressable = 'button, a, input, [role="button"], [tabindex]'
const memory = 1500

let press: { element: Element, at: number } | null = null

if (typeof window !== 'undefined') {
  window.addEventListener('pointerdown', event => {
    const element = event.target instanceof Element ? event.target.closest(pressable) : null
    press = element && { element, at: event.timeStamp }
  }, { capture: true })
}

/** Returns the control that was used last. Overlays open beside it and return the focus to it. */
export function lastTriggerElement(): HTMLElement | null {
  if (press?.element.isConnected && performance.now() - press.at < memory) return press.element as HTMLElement
  const focused = document.activeElement
  return focused instanceof HTMLElement && focused !== document.body ? focused : null
}

import { useEventListener } from '@vueuse/core'
import { isForwardedClick, isSecondPress } from '@/utils/browser/isSecondPress'

/** A row of a list may take presses, too, for the button in it. */
const controls = 'a, button, label, li'
/** All others may be held to move on. */
const pressingKeys = ['Enter', ' ', 'Escape']
/** Pressed again they do something else, such as switching back. */
const choices = '[aria-pressed], [aria-checked], [aria-selected]'

/**
 * Both presses of a double press are meant for one thing. After the first, something else may have moved under the
 * finger: the next request in a list, a button of the next page, the last word before something is deleted. Whoever
 * goes on pressing means what is there now.
 *
 * A key that is held down presses again and again, and after its first press the focus may be elsewhere: it counts only
 * where it was pressed, and once for a choice.
 */
export function ignoreDoublePress() {
  let pressed: Element | null = null
  let held: EventTarget | null = null

  useEventListener(window, 'click', event => {
    if (isForwardedClick()) return
    const control = event.target instanceof Element ? event.target.closest(controls) : null
    const isOther = control && pressed && !control.contains(pressed) && !pressed.contains(control)
    if (isOther && isSecondPress(event)) {
      event.preventDefault()
      event.stopImmediatePropagation()
    }
    pressed = control
  }, { capture: true })

  useEventListener(window, 'keydown', event => {
    const { key, repeat, target } = event
    if (!pressingKeys.includes(key)) return
    if (!repeat) held = target
    else if (target !== held || (target instanceof Element && target.matches(choices))) {
      event.preventDefault()
      event.stopImmediatePropagation()
    }
  }, { capture: true })
}

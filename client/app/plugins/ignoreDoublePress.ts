import { useEventListener } from '@vueuse/core'
import { isForwardedClick, isSecondPress } from '@/utils/browser/isSecondPress'

/** A row of a list may take presses, too, for the button in it. */
const controlSelector = 'a, button, label, li'
/** All others may be held to move on. */
const pressKeys = ['Enter', ' ', 'Escape']
/** Pressed again they do something else, such as switching back. */
const choiceSelector = '[aria-pressed], [aria-checked], [aria-selected]'

/**
 * Both presses of a double press are meant for one thing. After the first, something else may have moved under the
 * finger: the next request in a list, a button of the next page, the last word before something is deleted. Whoever
 * goes on pressing means what is there now.
 *
 * A key that is held down presses again and again, and after its first press the focus may be elsewhere: it counts only
 * where it was pressed, and once for a choice.
 */
export function ignoreDoublePress() {
  let lastControl: Element | null = null
  let keyTarget: EventTarget | null = null

  useEventListener(window, 'click', event => {
    if (isForwardedClick()) return
    const control = event.target instanceof Element ? event.target.closest(controlSelector) : null
    const isOtherControl = control && lastControl && !control.contains(lastControl) && !lastControl.contains(control)
    if (isOtherControl && isSecondPress(event)) {
      event.preventDefault()
      event.stopImmediatePropagation()
    }
    lastControl = control
  }, { capture: true })

  useEventListener(window, 'keydown', event => {
    const { key, repeat, target } = event
    if (!pressKeys.includes(key)) return
    if (!repeat) {
      keyTarget = target
      return
    }
    const isChoice = target instanceof Element && target.matches(choiceSelector)
    if (target !== keyTarget || isChoice) {
      event.preventDefault()
      event.stopImmediatePropagation()
    }
  }, { capture: true })
}

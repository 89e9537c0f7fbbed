import { useEventListener } from '@vueuse/core'
import { isForwardedClick, isSecondPress } from '@/utils/browser/isSecondPress'

/** Elements that react to presses. List items are included because they may forward presses to their button. */
const controlSelector = 'a, button, label, li'
/** Keys that press or close something. Other keys may be held down, for example to scroll. */
const pressKeys = ['Enter', ' ', 'Escape']
/** Controls with a state. The toggles among them would switch repeatedly while a key is held down. */
const choiceSelector = '[aria-pressed], [aria-checked], [aria-selected]'

export function ignoreDoublePress() {
  ignoreSecondClickOnOtherControl()
  ignoreHeldKeys()
}

/**
 * Ignores the second press of a double press if it hits another control. After the first press, something else may have
 * moved under the finger, such as the next request in a list or a button that confirms a deletion. Any further press
 * counts.
 */
function ignoreSecondClickOnOtherControl() {
  let lastControl: Element | null = null
  useEventListener(window, 'click', event => {
    if (isForwardedClick()) return
    const control = event.target instanceof Element ? event.target.closest(controlSelector) : null
    const isOtherControl = control && lastControl && !control.contains(lastControl) && !lastControl.contains(control)
    if (isOtherControl && isSecondPress(event)) cancelEvent(event)
    lastControl = control
  }, { capture: true })
}

/**
 * Ignores repeated events of a key that is held down if the focus has moved since the first one, and for controls with
 * a state, such as toggles.
 */
function ignoreHeldKeys() {
  let firstPressedElement: EventTarget | null = null
  useEventListener(window, 'keydown', event => {
    const { key, repeat, target } = event
    if (!pressKeys.includes(key)) return
    if (!repeat) {
      firstPressedElement = target
      return
    }
    const hasFocusMoved = target !== firstPressedElement
    const wouldSwitchBack = target instanceof Element && target.matches(choiceSelector)
    if (hasFocusMoved || wouldSwitchBack) cancelEvent(event)
  }, { capture: true })
}

function cancelEvent(event: Event) {
  event.preventDefault()
  event.stopImmediatePropagation()
}

import { useEventListener } from '@vueuse/core'
import { onBeforeUnmount, watch, type Ref } from 'vue'
import { focusPageHeading } from '@/components/layout/focus'
import { lastTriggerElement } from './lastTrigger'

const controls = ':is(a[href], button, input, select, textarea, [tabindex]):not(:disabled, [tabindex="-1"])'
const textFields = 'input, textarea'
const choice = ':is([aria-selected="true"], [aria-checked="true"])'

interface Overlay {
  element: Readonly<Ref<HTMLElement | null>>
  isTop: () => boolean
}

interface Dialog extends Overlay {
  isOpen: () => boolean
}

/** Moves the focus into a dialog, keeps it there, and returns it when the dialog closes. */
export function useFocusTrap({ element, isOpen, isTop }: Dialog) {
  let opener: HTMLElement | null = null

  watch(isOpen, open => {
    if (open) opener = focusedElement()
    else giveBack()
  }, { immediate: true })
  onBeforeUnmount(giveBack)

  watch(element, dialog => {
    if (!dialog || dialog.contains(document.activeElement)) return
    // The previous dialog may have returned the focus only now.
    opener = focusedElement() ?? opener
    const start = dialog.querySelector<HTMLElement>('[autofocus]') ?? startOf(dialog)
    start.focus({ preventScroll: true })
    // Scroll only to an autofocus or selected control. Other dialogs start at their top.
    if (!start.matches(`[autofocus], ${choice}`)) return
    // The dialog is still moving into view, so scroll only its content, not the page.
    const hidden = start.getBoundingClientRect().bottom - dialog.getBoundingClientRect().bottom
    if (hidden > 0) dialog.scrollTop += hidden + dialog.clientHeight / 2
  }, { flush: 'post' })

  useTabTrap({ element, isTop })

  function giveBack() {
    const focused = document.activeElement
    if (opener?.isConnected) opener.focus({ preventScroll: true })
    else if (focused instanceof HTMLElement && element.value?.contains(focused)) {
      // The opener is unknown or no longer exists.
      focused.blur()
      void focusPageHeading()
    }
    opener = null
  }
}

/** Keeps Tab within the topmost overlay. */
export function useTabTrap({ element, isTop }: Overlay) {
  useEventListener(window, 'keydown', event => {
    const dialog = element.value
    if (event.key !== 'Tab' || !dialog || !isTop()) return
    const stops = stopsIn(dialog)
    const [end, otherEnd] = event.shiftKey ? [stops[0], stops.at(-1)] : [stops.at(-1), stops[0]]
    const focused = document.activeElement
    const staysInside = dialog.contains(focused) && !isSameStop(focused, end) && !(event.shiftKey && focused === dialog)
    if (end && staysInside) return
    event.preventDefault()
    const next = otherEnd ?? dialog
    next.focus() // This also scrolls to it in a long dialog.
  })
}

/** Returns the element to focus first, where an accidental key press does no harm. */
function startOf(dialog: HTMLElement): HTMLElement {
  const first = stopsIn(dialog).find(stop => !stop.matches('[data-removes]'))
  // Don't focus text fields, since the on-screen keyboard would cover the dialog.
  if (!first || first.matches(textFields)) return dialog
  const choices = first.closest('[role="tablist"], [role="radiogroup"]')
  return choices?.querySelector<HTMLElement>(choice) ?? first
}

/** Name of the radio group of an element. Tab stops only once in each group. */
const radioGroup = (element: Element | null | undefined) =>
  element instanceof HTMLInputElement && element.type === 'radio' ? element.name : undefined

const isSameStop = (one: Element | null, other: Element | undefined) =>
  one === other || (radioGroup(one) !== undefined && radioGroup(one) === radioGroup(other))

function stopsIn(dialog: HTMLElement): HTMLElement[] {
  const chosen = new Set([...dialog.querySelectorAll('[type=radio]:checked')].map(radioGroup))
  return [...dialog.querySelectorAll<HTMLElement>(controls)].filter(stop =>
    (stop.checkVisibility?.() ?? true) && (stop.matches(':checked') || !chosen.has(radioGroup(stop))))
}

/** Returns the focused element, or the last used control, since some browsers don't focus pressed buttons. */
function focusedElement(): HTMLElement | null {
  const focused = document.activeElement
  return focused instanceof HTMLElement && focused !== document.body ? focused : lastTriggerElement()
}

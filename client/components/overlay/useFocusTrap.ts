import { useEventListener } from '@vueuse/core'
import { onBeforeUnmount, watch, type Ref } from 'vue'
import { focusPageHeading } from '@/components/layout/focus'
import { lastTriggerElement } from './lastTrigger'

const controls = ':is(a[href], button, input, select, textarea, [tabindex]):not(:disabled, [tabindex="-1"])'
const textFields = 'input, textarea'
const selectedChoice = ':is([aria-selected="true"], [aria-checked="true"])'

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
    else returnFocus()
  }, { immediate: true })
  onBeforeUnmount(returnFocus)

  watch(element, dialog => {
    const needsFocus = dialog && !dialog.contains(document.activeElement)
    if (!needsFocus) return
    // The previous dialog may have returned the focus only now.
    const latestOpener = focusedElement()
    opener = latestOpener ?? opener
    focusFirstIn(dialog)
  }, { flush: 'post' })

  useTabTrap({ element, isTop })

  function returnFocus() {
    if (opener?.isConnected) opener.focus({ preventScroll: true })
    else if (element.value) moveFocusToPage(element.value)
    opener = null
  }
}

/** Focuses the page heading instead of the opener, which is unknown or no longer exists. */
function moveFocusToPage(dialog: HTMLElement) {
  const focused = document.activeElement
  if (!(focused instanceof HTMLElement) || !dialog.contains(focused)) return
  focused.blur()
  void focusPageHeading()
}

function focusFirstIn(dialog: HTMLElement) {
  const start = dialog.querySelector<HTMLElement>('[autofocus]') ?? firstFocusIn(dialog)
  start.focus({ preventScroll: true })
  // Scroll only to an autofocus or selected control. Other dialogs start at their top.
  if (!start.matches(`[autofocus], ${selectedChoice}`)) return
  // The dialog is still moving into view, so scroll only its content, not the page.
  const hiddenHeight = start.getBoundingClientRect().bottom - dialog.getBoundingClientRect().bottom
  if (hiddenHeight > 0) dialog.scrollTop += hiddenHeight + dialog.clientHeight / 2
}

/** Keeps Tab within the topmost overlay. */
export function useTabTrap({ element, isTop }: Overlay) {
  useEventListener(window, 'keydown', event => {
    const dialog = element.value
    if (event.key !== 'Tab' || !dialog || !isTop()) return
    const stops = tabStopsIn(dialog)
    const [firstStop, lastStop] = [stops[0], stops.at(-1)]
    const [exitStop, entryStop] = event.shiftKey ? [firstStop, lastStop] : [lastStop, firstStop]
    const focused = document.activeElement
    const isAtExit = isSameStop(focused, exitStop) || (event.shiftKey && focused === dialog)
    const staysInside = !!exitStop && dialog.contains(focused) && !isAtExit
    if (staysInside) return
    event.preventDefault()
    const next = entryStop ?? dialog
    next.focus() // This also scrolls to the element in a long dialog.
  })
}

/** Returns the element to focus first, where an accidental key press does no harm. */
function firstFocusIn(dialog: HTMLElement): HTMLElement {
  const firstStop = tabStopsIn(dialog).find(stop => !stop.matches('[data-removes]'))
  // Don't focus text fields, since the on-screen keyboard would cover the dialog.
  if (!firstStop || firstStop.matches(textFields)) return dialog
  const choices = firstStop.closest('[role="tablist"], [role="radiogroup"]')
  return choices?.querySelector<HTMLElement>(selectedChoice) ?? firstStop
}

/** Name of the radio group of an element. Tab stops only once in each group. */
const radioGroup = (element: Element | null | undefined) =>
  element instanceof HTMLInputElement && element.type === 'radio' ? element.name : undefined

const isSameStop = (one: Element | null, other: Element | undefined) =>
  one === other || (radioGroup(one) !== undefined && radioGroup(one) === radioGroup(other))

function tabStopsIn(dialog: HTMLElement): HTMLElement[] {
  const groupsWithChoice = new Set([...dialog.querySelectorAll('[type=radio]:checked')].map(radioGroup))
  return [...dialog.querySelectorAll<HTMLElement>(controls)].filter(control => {
    const isVisible = control.checkVisibility?.() ?? true
    return isVisible && (control.matches(':checked') || !groupsWithChoice.has(radioGroup(control)))
  })
}

/** Returns the focused element, or the last used control, since some browsers don't focus pressed buttons. */
function focusedElement(): HTMLElement | null {
  const focused = document.activeElement
  return focused instanceof HTMLElement && focused !== document.body ? focused : lastTriggerElement()
}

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

/** The focus moves into a dialog when it opens, stays there, and goes back to where it was. */
export function useFocusTrap({ element, isOpen, isTop }: Dialog) {
  let opener: HTMLElement | null = null

  watch(isOpen, open => {
    if (open) opener = focusedElement()
    else giveBack()
  }, { immediate: true })
  onBeforeUnmount(giveBack)

  watch(element, dialog => {
    if (!dialog || dialog.contains(document.activeElement)) return
    // A dialog that has made room for this one has only now given the focus back.
    opener = focusedElement() ?? opener
    const start = dialog.querySelector<HTMLElement>('[autofocus]') ?? startOf(dialog)
    start.focus({ preventScroll: true })
    // What is only read begins at its top, wherever its first button stands.
    if (!start.matches(`[autofocus], ${choice}`)) return
    // The dialog is still on its way up: only what is in it may scroll.
    const hidden = start.getBoundingClientRect().bottom - dialog.getBoundingClientRect().bottom
    if (hidden > 0) dialog.scrollTop += hidden + dialog.clientHeight / 2
  }, { flush: 'post' })

  useTabTrap({ element, isTop })

  function giveBack() {
    const focused = document.activeElement
    if (opener?.isConnected) opener.focus({ preventScroll: true })
    else if (focused instanceof HTMLElement && element.value?.contains(focused)) {
      // It opened by itself, or has taken away what opened it.
      focused.blur()
      void focusPageHeading()
    }
    opener = null
  }
}

/** Tab goes round inside what lies on top: what is beneath can't be seen or pressed. */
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
    next.focus() // In a long dialog it may be out of sight.
  })
}

/** Where one key too many does no harm. */
function startOf(dialog: HTMLElement): HTMLElement {
  const first = stopsIn(dialog).find(stop => !stop.matches('[data-removes]'))
  // The keyboard of a phone would cover what the reader has just opened.
  if (!first || first.matches(textFields)) return dialog
  const choices = first.closest('[role="tablist"], [role="radiogroup"]')
  return choices?.querySelector<HTMLElement>(choice) ?? first
}

/** Tab knows one button of a group of radio buttons: the chosen one, or else any of them. */
const radioGroup = (element: Element | null | undefined) =>
  element instanceof HTMLInputElement && element.type === 'radio' ? element.name : undefined

const isSameStop = (one: Element | null, other: Element | undefined) =>
  one === other || (radioGroup(one) !== undefined && radioGroup(one) === radioGroup(other))

function stopsIn(dialog: HTMLElement): HTMLElement[] {
  const chosen = new Set([...dialog.querySelectorAll('[type=radio]:checked')].map(radioGroup))
  return [...dialog.querySelectorAll<HTMLElement>(controls)].filter(stop =>
    (stop.checkVisibility?.() ?? true) && (stop.matches(':checked') || !chosen.has(radioGroup(stop))))
}

/** Some browsers don't focus a button that is pressed. */
function focusedElement(): HTMLElement | null {
  const focused = document.activeElement
  return focused instanceof HTMLElement && focused !== document.body ? focused : lastTriggerElement()
}

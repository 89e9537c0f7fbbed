import { nextTick, onBeforeUnmount, onUnmounted, type Ref } from 'vue'
import { isPage, modalStack } from '@/stores/modals'

/** Focuses the heading of a page for screen readers and keyboards, unless something on it already has the focus. */
export async function focusPageHeading() {
  await nextTick()
  const overlay = modalStack.at(-1)
  // An open overlay keeps the focus.
  if (overlay && !isPage(overlay)) return
  const focused = document.activeElement
  if (focused && !focused.matches('body, main') && !focused.closest('[inert]')) return

  const page = document.querySelector<HTMLElement>('main:not([inert], [inert] *)')
  if (!page || focusNameOf(page)) return
  focusQuietly(page)
  waitForName(page)
}

function focusNameOf(page: HTMLElement): boolean {
  const name = page.querySelector('h1')
  if (name) focusQuietly(name)
  return !!name
}

function focusQuietly(element: HTMLElement) {
  element.tabIndex = -1
  element.focus({ preventScroll: true })
}

/** Focuses the heading as soon as it exists, since some titles have to load first. */
function waitForName(page: HTMLElement) {
  const observer = new MutationObserver(() => {
    if (document.activeElement !== page || focusNameOf(page)) observer.disconnect()
  })
  observer.observe(page, { childList: true, subtree: true })
}

/** Focuses an element if nothing else has the focus. */
export function focusIfLost(next: HTMLOrSVGElement | null | undefined) {
  if (document.activeElement === document.body) next?.focus({ preventScroll: true })
}

/** Moves the focus to the panel beside a list if it was opened by keyboard. Escape returns it. */
export function focusSidePanel({ detail }: MouseEvent) {
  const opener = document.activeElement
  // Clicks with a pointer don't need this.
  if (detail > 0 || !(opener instanceof HTMLElement)) return
  requestAnimationFrame(() => {
    const panel = document.querySelector<HTMLElement>('main:not([inert]) [data-beside]')
    if (!panel) return
    focusQuietly(panel)
    panel.onkeydown = ({ key }) => { if (key === 'Escape' && !modalStack.length) opener.focus() }
  })
}

/** Moves the focus to the heading of the page when a panel that has it disappears. */
export function useFocusHeadingAfter(panel: Readonly<Ref<HTMLElement | null>>) {
  let hadFocus = false
  onBeforeUnmount(() => { hadFocus = !!panel.value?.contains(document.activeElement) })
  onUnmounted(() => { if (hadFocus) void focusPageHeading() })
}

/**
 * Moves the focus to a neighbour when a focused item is removed from its list, or to the heading after the last one. It
 * focuses the first link there, so that holding a key down doesn't remove one item after the other.
 */
export function useFocusNeighbourAfter(item: Readonly<Ref<HTMLElement | null>>) {
  let hadFocus = false
  let neighbour: Element | null = null
  onBeforeUnmount(() => {
    hadFocus = !!item.value?.contains(document.activeElement)
    neighbour = item.value?.nextElementSibling ?? item.value?.previousElementSibling ?? null
  })
  onUnmounted(() => {
    if (!hadFocus) return
    if (neighbour?.isConnected) focusIfLost(neighbour.querySelector<HTMLElement>('a:not([tabindex="-1"])'))
    else void focusPageHeading()
  })
}

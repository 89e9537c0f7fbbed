import { nextTick, onBeforeUnmount, onUnmounted, type Ref } from 'vue'
import { isPage, modalStack } from '@/stores/modals'

/** Whoever reads by ear or by keyboard begins a page at its name, unless something on it has the focus already. */
export async function focusPageHeading() {
  await nextTick()
  const overlay = modalStack.at(-1)
  // Beneath it nothing can be seen or pressed.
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

/** A page that is named after what it shows has no name before that has arrived. */
function waitForName(page: HTMLElement) {
  const observer = new MutationObserver(() => {
    if (document.activeElement !== page || focusNameOf(page)) observer.disconnect()
  })
  observer.observe(page, { childList: true, subtree: true })
}

/** Goes on from here when what had the focus is gone, and leaves it to whatever else has it. */
export function focusIfLost(next: HTMLOrSVGElement | null | undefined) {
  if (document.activeElement === document.body) next?.focus({ preventScroll: true })
}

/** Whoever opens something beside a list by key goes on there, and comes back with Escape. */
export function focusSidePanel({ detail }: MouseEvent) {
  const opener = document.activeElement
  // A pointer has pressed, and finds the way by itself.
  if (detail > 0 || !(opener instanceof HTMLElement)) return
  requestAnimationFrame(() => {
    const panel = document.querySelector<HTMLElement>('main:not([inert]) [data-beside]')
    if (!panel) return
    focusQuietly(panel)
    panel.onkeydown = ({ key }) => { if (key === 'Escape' && !modalStack.length) opener.focus() }
  })
}

/** For a panel that goes when its button has been pressed: the focus doesn't go with it, but to the page's name. */
export function useFocusHeadingAfter(panel: Readonly<Ref<HTMLElement | null>>) {
  let hadFocus = false
  onBeforeUnmount(() => { hadFocus = !!panel.value?.contains(document.activeElement) })
  onUnmounted(() => { if (hadFocus) void focusPageHeading() })
}

/**
 * For an item that may be taken off its list: the keyboard goes on at its neighbour, or at the page's name after the
 * last one. It begins there with the first link: a key that is held down must not take off one after the other.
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

import { nextTick, onBeforeUnmount, onUnmounted, type Ref } from 'vue'
import { isPage, modalStack } from '@/stores/modals'

/** Focuses the heading of a page for screen readers and keyboards, unless the page already contains the focus. */
export async function focusPageHeading() {
  await nextTick()
  const topOverlay = modalStack.at(-1)
  const isBehindOverlay = topOverlay && !isPage(topOverlay)
  if (isBehindOverlay) return
  const focused = document.activeElement
  const hasFocusedContent = focused && !focused.matches('body, main') && !focused.closest('[inert]')
  if (hasFocusedContent) return

  const page = document.querySelector<HTMLElement>('main:not([inert], [inert] *)')
  if (!page) return
  const isHeadingFocused = focusHeadingIn(page)
  if (isHeadingFocused) return
  focusWithoutScrolling(page)
  focusHeadingOnceLoaded(page)
}

function focusHeadingIn(page: HTMLElement): boolean {
  const heading = page.querySelector('h1')
  if (heading) focusWithoutScrolling(heading)
  return !!heading
}

function focusWithoutScrolling(element: HTMLElement) {
  element.tabIndex = -1
  element.focus({ preventScroll: true })
}

/** Focuses the heading when it appears, unless the reader has moved the focus meanwhile. */
function focusHeadingOnceLoaded(page: HTMLElement) {
  const observer = new MutationObserver(() => {
    const hasFocusMoved = document.activeElement !== page
    if (hasFocusMoved || focusHeadingIn(page)) observer.disconnect()
  })
  observer.observe(page, { childList: true, subtree: true })
}

/** Focuses an element if nothing else has the focus. */
export function focusIfLost(next: HTMLOrSVGElement | null | undefined) {
  if (document.activeElement === document.body) next?.focus({ preventScroll: true })
}

/** Moves the focus to the panel beside a list if the panel was opened by keyboard. Escape returns the focus. */
export function focusSidePanel({ detail }: MouseEvent) {
  const opener = document.activeElement
  const isPointerClick = detail > 0
  if (isPointerClick || !(opener instanceof HTMLElement)) return
  requestAnimationFrame(() => {
    const panel = document.querySelector<HTMLElement>('main:not([inert]) [data-beside]')
    if (!panel) return
    focusWithoutScrolling(panel)
    panel.onkeydown = ({ key }) => {
      const isOverlayOpen = modalStack.length > 0
      if (key === 'Escape' && !isOverlayOpen) opener.focus()
    }
  })
}

/** Moves the focus to the heading of the page when the panel that contains the focus disappears. */
export function useFocusHeadingAfter(panel: Readonly<Ref<HTMLElement | null>>) {
  let hadFocus = false
  onBeforeUnmount(() => { hadFocus = !!panel.value?.contains(document.activeElement) })
  onUnmounted(() => { if (hadFocus) void focusPageHeading() })
}

/**
 * Moves the focus to a neighbour when a focused item is removed from its list, or to the page heading if no item is
 * left. Focuses the neighbour's first link, so that holding a key down doesn't remove one item after the other.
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
    const isNeighbourGone = !neighbour?.isConnected
    if (isNeighbourGone) void focusPageHeading()
    else focusIfLost(neighbour?.querySelector<HTMLElement>('a:not([tabindex="-1"])'))
  })
}

import { nextTick, onBeforeUnmount, onUnmounted, type Ref } from 'vue'

/** Whoever reads by ear or by keyboard begins a page at its name, unless something on it has the focus already. */
export function focusPageName() {
  const focused = document.activeElement
  if (focused && !focused.matches('body, main') && !focused.closest('[inert]')) return

  const page = document.querySelector<HTMLElement>('main:not([inert], [inert] *)')
  const name = page?.querySelector<HTMLElement>('h1') ?? page
  if (!name) return
  name.tabIndex = -1
  name.focus({ preventScroll: true })
}

/** For a panel that goes when its button has been pressed: the focus doesn't go with it, but to the page's name. */
export function useFocusAfter(panel: Readonly<Ref<HTMLElement | null>>) {
  let hadFocus = false
  onBeforeUnmount(() => {
    const focused = document.activeElement
    // A button has lost it for as long as it works.
    hadFocus = !!panel.value?.contains(focused)
      || (focused === document.body && !!panel.value?.querySelector('[aria-busy="true"]'))
  })
  onUnmounted(async () => {
    await nextTick()
    if (hadFocus) focusPageName()
  })
}

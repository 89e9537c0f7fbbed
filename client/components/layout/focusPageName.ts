/** Whoever reads by ear or by keyboard begins a page at its name, unless something on it has the focus already. */
export function focusPageName() {
  const focused = document.activeElement
  if (focused && focused !== document.body && !focused.closest('[inert]')) return

  const page = document.querySelector<HTMLElement>('main:not([inert], [inert] *)')
  const name = page?.querySelector<HTMLElement>('h1') ?? page
  if (!name) return
  name.tabIndex = -1
  name.focus({ preventScroll: true })
}

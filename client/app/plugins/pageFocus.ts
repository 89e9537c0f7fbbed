import { nextTick } from 'vue'
import { START_LOCATION } from 'vue-router'
import { router } from '@/router'

/** The focus leaves with the page that had it: whoever reads by ear or by keyboard begins the next one at its name. */
export function pageFocus() {
  router.afterEach(async (to, from, failure) => {
    if (failure || from === START_LOCATION || to.path === from.path) return
    await nextTick()
    const focused = document.activeElement
    if (focused && focused !== document.body && !focused.closest('[inert]')) return

    const page = document.querySelector<HTMLElement>('main:not([inert], [inert] *)')
    const name = page?.querySelector<HTMLElement>('h1') ?? page
    if (!name) return
    name.tabIndex = -1
    name.focus({ preventScroll: true })
  })
}

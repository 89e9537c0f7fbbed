import { nextTick } from 'vue'
import { START_LOCATION } from 'vue-router'
import { focusPageName } from '@/components/layout/lostFocus'
import { router } from '@/router'

/** The focus leaves with the page that had it, and goes to the next one: on the way back to where it came from. */
export function pageFocus() {
  let returns = false
  router.options.history.listen(() => { returns = true })

  router.afterEach(async (to, from, failure) => {
    const isReturn = returns
    returns = false
    if (failure || from === START_LOCATION || to.path === from.path) return
    if (isReturn) {
      await nextTick()
      focusLinkTo(from.path)
    }
    void focusPageName()
  })
}

function focusLinkTo(path: string) {
  const links = document.querySelectorAll<HTMLElement>('main:not([inert], [inert] *) a[href]')
  const link = [...links].find(each => each.getAttribute('href')?.split('?')[0] === path)
  // Whatever took the focus on the new page keeps it.
  if (link && document.activeElement?.matches('body, main, [inert] *')) link.focus({ preventScroll: true })
}

import { START_LOCATION } from 'vue-router'
import { focusPageName } from '@/components/layout/lostFocus'
import { router } from '@/router'

/** The focus leaves with the page that had it, and goes to the next one. */
export function pageFocus() {
  router.afterEach((to, from, failure) => {
    if (failure || from === START_LOCATION || to.path === from.path) return
    void focusPageName()
  })
}

import { readonly, ref } from 'vue'
import { stickyTabOf, type TabPath } from './tabs'
import { router } from '.'

const currentTab = ref<TabPath | null>(null)
let isFollowing = false

/** Returns the reader's current section, a shared value that is updated on every navigation. */
export function useCurrentTab() {
  if (!isFollowing) followNavigation()
  return readonly(currentTab)
}

function followNavigation() {
  isFollowing = true
  currentTab.value = stickyTabOf(router.currentRoute.value.path, null)
  router.afterEach((to, _from, failure) => {
    if (!failure) currentTab.value = stickyTabOf(to.path, currentTab.value)
  })
}

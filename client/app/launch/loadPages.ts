import type { RouteRecordNormalized } from 'vue-router'
import { router } from '@/router'

/** Loads the code of pages. A component that hasn't been loaded is still a function that imports it. */
export function loadPages(routes: RouteRecordNormalized[]) {
  const pages = routes.flatMap(({ components }) => Object.values(components ?? {}))
  return Promise.all(pages.map(page => typeof page === 'function' && (page as () => unknown)()))
}

export const loadPage = (path: string) => loadPages(router.resolve(path).matched)

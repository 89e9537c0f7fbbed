import type { RouteRecordNormalized } from 'vue-router'
import { router } from '@/router'

/** A page that has not been opened yet is a function that fetches it. */
export function loadPages(routes: RouteRecordNormalized[]) {
  const pages = routes.flatMap(({ components }) => Object.values(components ?? {}))
  return Promise.all(pages.map(page => typeof page === 'function' && (page as () => unknown)()))
}

export const loadPage = (path: string) => loadPages(router.resolve(path).matched)

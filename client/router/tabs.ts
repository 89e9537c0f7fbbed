import type { RouteMeta } from 'vue-router'

/** The five sections of the app. A section includes all paths below those in `match`. */
export const navItems = [
  { to: '/home', icon: 'home', key: 'nav.home', match: ['/home', '/stamps', '/reading', '/season'] },
  { to: '/shelf', icon: 'kast', key: 'nav.shelf', match: ['/shelf', '/top5'] },
  { to: '/search', icon: 'search', key: 'nav.search', match: ['/search', '/book', '/scan', '/author', '/discover'] },
  { to: '/buddy', icon: 'buddy', key: 'nav.buddy', match: ['/buddy'] },
  {
    to: '/profile',
    icon: 'user',
    key: 'nav.profile',
    match: ['/profile', '/settings', '/challenges', '/streak', '/goals', '/stats', '/wrapped', '/share'],
  },
] as const

export type NavItem = typeof navItems[number]
export type TabPath = NavItem['to']

export const tabRootPaths = navItems.map(item => item.to)

export const isTabRoot = (path: string): path is TabPath => (tabRootPaths as string[]).includes(path)

/** Returns the section that a path belongs to. */
export function navTabOf(path: string): TabPath | null {
  const isBelow = (prefix: string) => path === prefix || path.startsWith(`${prefix}/`)
  return navItems.find(item => item.match.some(isBelow))?.to ?? null
}

/** Returns the section to highlight. A page keeps the section it was opened from, such as a book in the bookcase. */
export function stickyTabOf(path: string, previous: TabPath | null): TabPath | null {
  if (isTabRoot(path)) return path
  if (path.startsWith('/k/')) return null
  return previous ?? navTabOf(path)
}

/** Whether a page shows the side navigation. */
export function showsMenu(flags: Pick<RouteMeta, 'menu' | 'public'>, signedIn: boolean): boolean {
  if (flags.menu === false) return false
  return !flags.public || (flags.menu === true && signedIn)
}

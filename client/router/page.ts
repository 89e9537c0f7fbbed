import type { RouteComponent, RouteLocationNormalized, RouteRecordRaw } from 'vue-router'

/** May send a navigation to its page elsewhere. */
export type RouteMiddleware = (to: RouteLocationNormalized) => string | undefined

declare module 'vue-router' {
  interface RouteMeta {
    /** `tabs` shows the bottom tab bar on phones. */
    layout?: 'tabs'
    /** The top of the page is dark, also in light appearance: the phone's status bar must be light on it. */
    darkTop?: boolean
    /** Guests may see it. */
    public?: boolean
    /** Whoever is signed in has no business here, and is led home or to another page. */
    guestOnly?: boolean | string
    /** False hides the side navigation; true shows it on a public page to whoever is signed in. */
    menu?: boolean
    /** At the foot of the page two ways on stand above one another: messages stand clear of both. */
    tallFooter?: boolean
    /** False cross-fades to and from this page. */
    pageTurn?: boolean
    middleware?: RouteMiddleware[]
    /** The page that almost everybody opens from here, or several, which must open without a connection, too. */
    prefetch?: string | string[]
  }
}

type LoadPage = () => Promise<{ default: RouteComponent }>

/** A route, named after its path. Its page is loaded when it is first needed. */
export function page(path: string, component: LoadPage, meta: RouteRecordRaw['meta'] = {}): RouteRecordRaw {
  return { name: routeName(path), path, component, meta }
}

const routeName = (path: string) =>
  path.slice(1).replace(/:(\w+)\(.*?\)\*?/g, '$1').replaceAll('/', '-') || 'index'

import type { RouteComponent, RouteLocationNormalized, RouteRecordRaw } from 'vue-router'

/** Returns a path to redirect to, or undefined to open the page. */
export type RouteMiddleware = (to: RouteLocationNormalized) => string | undefined

declare module 'vue-router' {
  interface RouteMeta {
    /** `tabs` shows the bottom tab bar on phones. */
    layout?: 'tabs'
    /** Whether the top of the page is always dark, so that the phone's status bar needs light icons. */
    darkTop?: boolean
    /** Whether guests may open the page. */
    public?: boolean
    /** Redirects signed-in readers to home, or to the given path. */
    guestOnly?: boolean | string
    /** False hides the side navigation. True shows it to signed-in readers on a public page. */
    menu?: boolean
    /** Whether the page has two buttons above one another at the bottom, which toasts must not cover. */
    tallFooter?: boolean
    /** False fades to and from this page instead of turning it. */
    pageTurn?: boolean
    middleware?: RouteMiddleware[]
    /** Pages to preload, because most readers open them next, or because they must also open offline. */
    prefetch?: string | string[]
  }
}

type LoadPage = () => Promise<{ default: RouteComponent }>

/** Creates a route that is named after its path. Its component is loaded on first use. */
export function page(path: string, component: LoadPage, meta: RouteRecordRaw['meta'] = {}): RouteRecordRaw {
  return { name: routeName(path), path, component, meta }
}

const routeName = (path: string) =>
  path.slice(1).replace(/:(\w+)\(.*?\)\*?/g, '$1').replaceAll('/', '-') || 'index'

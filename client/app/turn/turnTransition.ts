import type { BaseTransitionProps, TransitionProps } from 'vue'

declare module 'vue-router' {
  interface RouteMeta {
    /** How the page comes; at once when absent. */
    pageTransition?: TransitionProps
    /** The same for a page that has another layout than the one before. */
    layoutTransition?: TransitionProps
  }
}

export const pageTurnMs = 420

/** Both pages move at once, as long as a leaf takes to turn. What the leaf does stands in pageTurn.css. */
export function turnTransition(onBeforeEnter?: BaseTransitionProps<Element>['onBeforeEnter']): TransitionProps {
  return { name: 'turn', duration: pageTurnMs, onBeforeEnter, onBeforeLeave: makeInert }
}

/** A page on its way out is only a picture: no finger, key, screen reader or test finds it. */
export function makeInert(page: Element) {
  page.setAttribute('inert', '')
  page.setAttribute('aria-hidden', 'true')
  for (const element of [page, ...page.querySelectorAll('[data-testid]')]) element.removeAttribute('data-testid')
}

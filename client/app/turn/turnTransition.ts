import type { BaseTransitionProps, TransitionProps } from 'vue'

declare module 'vue-router' {
  interface RouteMeta {
    /** Transition to this page. Without it, the page appears at once. */
    pageTransition?: TransitionProps
    /** Transition to this page if its layout differs from the previous page's. */
    layoutTransition?: TransitionProps
  }
}

export const pageTurnMs = 420

/** Creates the transition for both pages. Their animations are in pageTurn.css. */
export function turnTransition(onBeforeEnter?: BaseTransitionProps<Element>['onBeforeEnter']): TransitionProps {
  return { name: 'turn', duration: pageTurnMs, onBeforeEnter, onBeforeLeave: makeInert }
}

/** Hides a leaving page from pointers, keyboards, screen readers and tests. */
export function makeInert(page: Element) {
  page.setAttribute('inert', '')
  page.setAttribute('aria-hidden', 'true')
  for (const element of [page, ...page.querySelectorAll('[data-testid]')]) element.removeAttribute('data-testid')
}

declare module 'vue' {
  /** Undeclared listeners are passed to the root element of a component. */
  interface AllowedComponentProps {
    onClick?: (event: MouseEvent) => void
    onTransitionend?: (event: TransitionEvent) => void
    onAnimationend?: (event: AnimationEvent) => void
    role?: string
    autofocus?: boolean
    tabindex?: string
    autocapitalize?: string
  }
}

export {}

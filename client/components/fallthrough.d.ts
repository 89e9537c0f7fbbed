declare module 'vue' {
  /** What a component doesn't declare itself lands on its root element, listeners included. */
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

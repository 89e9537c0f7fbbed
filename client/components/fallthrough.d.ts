declare module 'vue' {
  /** What a component doesn't declare itself lands on its root element, listeners included. */
  interface AllowedComponentProps {
    onClick?: (event: MouseEvent) => void
    role?: string
    autofocus?: boolean
  }
}

export {}

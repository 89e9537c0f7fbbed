declare module 'vue' {
  interface HTMLAttributes {
    /** Newer than the list that Vue knows. */
    'aria-description'?: string
  }
}

export {}

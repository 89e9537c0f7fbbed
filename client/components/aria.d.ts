declare module 'vue' {
  interface HTMLAttributes {
    /** Missing in Vue's list of attributes. */
    'aria-description'?: string
  }
}

export {}

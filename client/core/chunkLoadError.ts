const chunkLoadErrors = new WeakSet<Error>()

if (typeof window !== 'undefined') {
  window.addEventListener('vite:preloadError', ({ payload }) => { chunkLoadErrors.add(payload) })
}

/** Whether the error means that a JavaScript chunk of the app failed to load. */
export const isChunkLoadError = (error: unknown) => error instanceof Error && chunkLoadErrors.has(error)

const chunkLoadErrors = new WeakSet<Error>()

if (typeof window !== 'undefined') {
  window.addEventListener('vite:preloadError', ({ payload }) => { chunkLoadErrors.add(payload) })
}

/** Whether a fault means that a part of the app could not be fetched when it was first needed. */
export const isChunkLoadError = (error: unknown) => error instanceof Error && chunkLoadErrors.has(error)

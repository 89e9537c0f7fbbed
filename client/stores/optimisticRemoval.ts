import { shallowReactive } from 'vue'
import { readerChanged } from './events'

/**
 * Invitations, requests and the like that the reader has answered. Each goes out of sight at once and stays there until
 * a record arrives that knows of it, which can only be once the server has heard: then `told()` is called. An answer
 * that fails brings back its own, and no other.
 */
export function optimisticRemoval(invalidate: () => void) {
  /** Whether the server has heard. */
  const answered = shallowReactive(new Map<string, boolean>())
  readerChanged.on(() => answered.clear())

  async function hideAndSend(key: string, send: () => Promise<unknown>) {
    answered.set(key, false)
    try {
      await send()
    } catch (error) {
      answered.delete(key)
      throw error
    }
    answered.set(key, true)
    invalidate()
  }

  function clearConfirmed() {
    for (const [key, heard] of answered) if (heard) answered.delete(key)
  }

  return { has: (key: string) => answered.has(key), hideAndSend, clearConfirmed }
}

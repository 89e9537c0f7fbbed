import { shallowReactive } from 'vue'
import { readerChanged } from './events'

/**
 * Hides an invitation or request as soon as the reader answers it. It stays hidden until `clearConfirmed()` is called,
 * when a record from after the answer has loaded. If sending the answer fails, only that item is shown again.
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

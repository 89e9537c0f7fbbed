import { shallowReactive } from 'vue'
import { readerChanged } from './events'

/**
 * Hides an invitation or request as soon as the reader answers it. It stays hidden until `clearConfirmed()` is called,
 * when a record from after the answer has loaded. If sending the answer fails, only that item is shown again.
 */
export function optimisticRemoval(invalidate: () => void) {
  /** The hidden items, and whether the server has confirmed each answer. */
  const removals = shallowReactive(new Map<string, boolean>())
  readerChanged.on(() => removals.clear())

  async function hideAndSend(key: string, send: () => Promise<unknown>) {
    removals.set(key, false)
    try {
      await send()
    } catch (error) {
      removals.delete(key)
      throw error
    }
    removals.set(key, true)
    invalidate()
  }

  function clearConfirmed() {
    for (const [key, isConfirmed] of removals) if (isConfirmed) removals.delete(key)
  }

  return { has: (key: string) => removals.has(key), hideAndSend, clearConfirmed }
}

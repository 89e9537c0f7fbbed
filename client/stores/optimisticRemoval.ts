import { shallowReactive } from 'vue'
import { readerChanged } from './events'

/**
 * Hides an item, such as an invitation, as soon as the reader answers it, and shows it again if sending the answer
 * fails. Call `clearConfirmed()` when newer data has loaded, which no longer contains the answered items.
 */
export function optimisticRemoval(invalidate: () => void) {
  const removals = shallowReactive(new Map<string, 'pending' | 'confirmed'>())
  readerChanged.on(() => removals.clear())

  async function hideAndSend(key: string, send: () => Promise<unknown>) {
    removals.set(key, 'pending')
    try {
      await send()
    } catch (error) {
      removals.delete(key)
      throw error
    }
    removals.set(key, 'confirmed')
    invalidate()
  }

  function clearConfirmed() {
    for (const [key, state] of removals) if (state === 'confirmed') removals.delete(key)
  }

  return { has: (key: string) => removals.has(key), hideAndSend, clearConfirmed }
}

import { shallowReactive } from 'vue'
import { readerChanged } from './events'

/**
 * Hides an invitation or request as soon as the reader answers it. It stays hidden until `clearConfirmed()` is called,
 * when a record from after the answer has loaded. If sending the answer fails, only that item is shown again.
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

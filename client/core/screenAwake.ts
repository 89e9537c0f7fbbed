import { useDocumentVisibility } from '@vueuse/core'
import { watch } from 'vue'

/** Keeps the screen on while `isWanted()`. Browsers release the lock when the page is hidden, so request it again. */
export function useScreenAwake(isWanted: () => boolean) {
  const visibility = useDocumentVisibility()

  watch(() => isWanted() && visibility.value === 'visible', (isAwake, _, onCleanup) => {
    if (!isAwake || !('wakeLock' in navigator)) return
    const lockRequest = navigator.wakeLock.request('screen').catch(() => null)
    onCleanup(async () => {
      const lock = await lockRequest
      await lock?.release().catch(() => {})
    })
  }, { immediate: true })
}

import type { Visibility } from '@contract/keys'
import type { ShelfLevel } from '@contract/records'
import { isNotFound } from '@/core/api'
import { call } from '@/core/call'
import { serverRecord } from '@/stores/serverRecord'
import { useUiStore } from '@/stores/ui'

/** Visibility of each shelf. */
export function useShelfVisibilities() {
  const ui = useUiStore()
  const levels = serverRecord(() => call('GET /privacy/shelves'))

  const load = () => levels.load().catch(ui.apiError)

  /** With null, the shelf follows the bookcase again. */
  function change({ key, id }: ShelfLevel, level: Visibility | null) {
    const shown = levels.value.value
    if (!shown) return
    const group = key === 'custom' ? 'custom' : 'builtin'
    const changed = shown[group].map(shelf => shelf.key === key && shelf.id === id
      ? { ...shelf, level, effective: level ?? shown.default }
      : shelf)
    levels.change({ [group]: changed }, () => call('PUT /privacy/shelves', { body: { shelf: key, id, level } }))
      .catch(error => {
        ui.apiError(error)
        // The shelf was deleted on another device.
        if (isNotFound(error)) void load()
      })
  }

  return { levels: levels.value, load, change }
}

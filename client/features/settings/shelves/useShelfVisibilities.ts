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

  /** Changes the visibility of a shelf. With null, it has that of the bookcase again. */
  function change({ key, id }: ShelfLevel, level: Visibility | null) {
    const shelves = levels.value.value
    if (!shelves) return
    const group = key === 'custom' ? 'custom' : 'builtin'
    const isChanged = (shelf: ShelfLevel) => shelf.key === key && shelf.id === id
    const newLevels = { level, effective: level ?? shelves.default }
    const newGroup = shelves[group].map(shelf => isChanged(shelf) ? { ...shelf, ...newLevels } : shelf)
    levels.change({ [group]: newGroup }, () => call('PUT /privacy/shelves', { body: { shelf: key, id, level } }))
      .catch(error => {
        ui.apiError(error)
        // Remove a shelf that was deleted on another device.
        if (isNotFound(error)) void load()
      })
  }

  return { levels: levels.value, load, change }
}

import type { Visibility } from '@contract/keys'
import type { ShelfLevel } from '@contract/records'
import { isNotFound } from '@/core/api'
import { call } from '@/core/call'
import { serverRecord } from '@/stores/serverRecord'
import { useUiStore } from '@/stores/ui'

/** Visibility of each shelf. */
export function useShelfVisibilities() {
  const ui = useUiStore()
  const record = serverRecord(() => call('GET /privacy/shelves'))
  const levels = record.value
  const load = () => record.load().catch(ui.apiError)

  /** Changes the visibility of a shelf. Null gives it the visibility of the bookcase again. */
  function change({ key, id }: ShelfLevel, level: Visibility | null) {
    const shelves = levels.value
    if (!shelves) return
    const group = key === 'custom' ? 'custom' : 'builtin'
    const isChanged = (shelf: ShelfLevel) => shelf.key === key && shelf.id === id
    const newLevels = { level, effective: level ?? shelves.default }
    const changedGroup = shelves[group].map(shelf => isChanged(shelf) ? { ...shelf, ...newLevels } : shelf)
    const saveLevel = () => call('PUT /privacy/shelves', { body: { shelf: key, id, level } })
    record.change({ [group]: changedGroup }, saveLevel)
      .catch(error => {
        ui.apiError(error)
        // Remove a shelf that was deleted on another device.
        if (isNotFound(error)) void load()
      })
  }

  return { levels, load, change }
}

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
  const shelfPrivacy = record.value
  const load = () => record.load().catch(ui.apiError)

  /** Changes the visibility of a shelf. Null gives it the visibility of the bookcase again. */
  function changeVisibility({ key, id }: ShelfLevel, level: Visibility | null) {
    const currentPrivacy = shelfPrivacy.value
    if (!currentPrivacy) return
    const group = key === 'custom' ? 'custom' : 'builtin'
    const isChosenShelf = (shelf: ShelfLevel) => shelf.key === key && shelf.id === id
    const newVisibility = { level, effective: level ?? currentPrivacy.default }
    const changedShelves = currentPrivacy[group]
      .map(shelf => isChosenShelf(shelf) ? { ...shelf, ...newVisibility } : shelf)
    const saveLevel = () => call('PUT /privacy/shelves', { body: { shelf: key, id, level } })
    record.change({ [group]: changedShelves }, saveLevel)
      .catch(error => {
        ui.apiError(error)
        // Remove a shelf that was deleted on another device.
        if (isNotFound(error)) void load()
      })
  }

  return { shelfPrivacy, load, changeVisibility }
}

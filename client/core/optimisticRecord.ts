import { responsesInOrder, staleGuard } from './latest'
import { OptimisticSequencer } from './optimisticSequencer'
import { patchOptimistically } from './patchOptimistically'
import { serialQueue } from './serialQueue'

/**
 * Keeps a server record correct while loads and changes overlap. Responses that arrive out of order are dropped, stale
 * ones are requested again, and pending changes stay visible. Changes made before the record has loaded are stored in
 * `defaults`.
 */
export function optimisticRecord<Fields extends object>(
  record: { value: Fields | null }, defaults = { value: {} as Fields },
) {
  const changes = new OptimisticSequencer<Fields>()
  const enqueue = serialQueue()
  const { loadFresh, invalidate } = staleGuard()
  const startCall = responsesInOrder()

  const recordOrDefaults = {
    get value() { return record.value ?? defaults.value },
    set value(fields) {
      if (record.value) record.value = fields
      else defaults.value = fields
    },
  }

  async function load(request: () => Promise<Fields>): Promise<Fields> {
    // A repeated request counts as a new call.
    const [acceptInOrder, loaded] = await loadFresh(async () => [startCall(), await request()] as const)
    if (!acceptInOrder()) return record.value ?? loaded
    const refreshed = changes.refresh(recordOrDefaults.value, loaded)
    record.value = refreshed
    return refreshed
  }

  /** Shows a change at once. If it fails, only fields without a newer change are rolled back. */
  const change = <Result extends Partial<Fields> | void>(fields: Partial<Fields>, send: () => Promise<Result>) =>
    patchOptimistically(changes, recordOrDefaults, fields, () => enqueue(send).finally(invalidate))

  return { load, change, invalidate }
}

export type OptimisticRecord<Fields extends object> = ReturnType<typeof optimisticRecord<Fields>>

import { responsesInOrder, staleGuard } from './latest'
import { OptimisticSequencer } from './optimisticSequencer'
import { patchOptimistically } from './patchOptimistically'
import { serialQueue } from './serialQueue'

/**
 * Keeps one record of the server right while loads and changes overlap. An answer that a later one has overtaken is
 * dropped, one that a change has outdated is asked for anew, and what the reader is changing stays on the screen.
 * Changes that are made before the record is here go to what is assumed of it.
 */
export function optimisticRecord<Fields extends object>(
  record: { value: Fields | null }, defaults = { value: {} as Fields },
) {
  const changes = new OptimisticSequencer<Fields>()
  const enqueue = serialQueue()
  const { loadFresh, invalidate } = staleGuard()
  const startCall = responsesInOrder()

  const current = {
    get value() { return record.value ?? defaults.value },
    set value(next) { (record.value ? record : defaults).value = next },
  }

  async function load(request: () => Promise<Fields>): Promise<Fields> {
    let isInOrder = () => true
    const loaded = await loadFresh(() => {
      isInOrder = startCall()
      return request()
    })
    if (!isInOrder()) return record.value ?? loaded
    return record.value = changes.refresh(current.value, loaded)
  }

  /** Shows a change at once. When it fails, only what no newer one has touched is taken back. */
  const change = <Result extends Partial<Fields> | void>(fields: Partial<Fields>, send: () => Promise<Result>) =>
    patchOptimistically(changes, current, fields, () => enqueue(send).finally(invalidate))

  return { load, change, invalidate }
}

export type OptimisticRecord<Fields extends object> = ReturnType<typeof optimisticRecord<Fields>>

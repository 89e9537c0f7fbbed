import { responsesInOrder, staleGuard } from './latest'
import { OptimisticSequencer } from './optimisticSequencer'
import { patchOptimistically } from './patchOptimistically'
import { serialQueue } from './serialQueue'

/**
 * Keeps one record of the server right while loads and changes overlap. An answer that a later one has overtaken is
 * dropped, one that a change has outdated is asked for anew, and what the reader is changing stays on the screen.
 * Changes that are made before the record is here go to what is assumed of it.
 */
export function optimisticRecord<Told extends object>(shown: { value: Told | null }, assumed = { value: {} as Told }) {
  const changes = new OptimisticSequencer<Told>()
  const inOrder = serialQueue()
  const { loadFresh, invalidate } = staleGuard()
  const startCall = responsesInOrder()

  const current = {
    get value() { return shown.value ?? assumed.value },
    set value(next) { (shown.value ? shown : assumed).value = next },
  }

  async function load(request: () => Promise<Told>): Promise<Told> {
    let isNews = () => true
    const answer = await loadFresh(() => {
      isNews = startCall()
      return request()
    })
    if (!isNews()) return shown.value ?? answer
    return shown.value = changes.refresh(current.value, answer)
  }

  /** Shows a change at once. When it fails, only what no newer one has touched is taken back. */
  const change = <Answer extends Partial<Told> | void>(fields: Partial<Told>, send: () => Promise<Answer>) =>
    patchOptimistically(changes, current, fields, () => inOrder(send).finally(invalidate))

  return { load, change, invalidate }
}

export type OptimisticRecord<Told extends object> = ReturnType<typeof optimisticRecord<Told>>

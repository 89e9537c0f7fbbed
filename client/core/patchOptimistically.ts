import type { OptimisticSequencer } from './optimisticSequencer'

/**
 * Shows a change at once and sends it. If the response is empty, the change stays as it is. Fields with a newer change
 * are neither updated from the response nor rolled back.
 */
export async function patchOptimistically<Fields extends object, Result extends Partial<Fields> | void>(
  sequencer: OptimisticSequencer<Fields>,
  record: { value: Fields },
  patch: Partial<Fields>,
  send: () => Promise<Result>,
): Promise<Result> {
  const { id, before } = sequencer.begin(record.value, patch)
  record.value = { ...record.value, ...patch }
  try {
    const result = await send()
    record.value = sequencer.resolve(id, record.value, result ?? patch)
    return result
  } catch (error) {
    record.value = sequencer.reject(id, record.value, before)
    throw error
  }
}

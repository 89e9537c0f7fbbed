import type { OptimisticSequencer } from './optimisticSequencer'

/**
 * Shows a change at once and sends it; where the server answers nothing, the change stands as it is. Neither answer nor
 * failure touches what a newer change has touched.
 */
export async function patchOptimistically<Shown extends object, Answer extends Partial<Shown> | void>(
  sequencer: OptimisticSequencer<Shown>,
  record: { value: Shown },
  patch: Partial<Shown>,
  send: () => Promise<Answer>,
): Promise<Answer> {
  const { id, before } = sequencer.begin(record.value, patch)
  record.value = { ...record.value, ...patch }
  try {
    const answer = await send()
    record.value = sequencer.resolve(id, record.value, answer ?? patch)
    return answer
  } catch (error) {
    record.value = sequencer.reject(id, record.value, before)
    throw error
  }
}

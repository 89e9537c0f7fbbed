import { getCurrentScope, ref } from 'vue'
import { useUiStore } from './ui'

interface Options<Input extends unknown[], Result> {
  /** What follows on the page, such as leaving it. It doesn't happen when the reader has gone elsewhere meanwhile. */
  onSuccess?: (result: Result, ...input: Input) => unknown
  /** Deals with a failure by itself, such as by marking a field, and yields true; any other makes a toast. */
  handleError?: (error: unknown) => boolean | void
}

/** One press of a button: a second one does nothing while the first is under way, and a failure is told once. */
export function useAction<Input extends unknown[], Result>(
  send: (...input: Input) => Promise<Result>, { onSuccess, handleError }: Options<Input, Result> = {},
) {
  const page = getCurrentScope()
  const ui = useUiStore()
  const busy = ref(false)

  async function run(...input: Input) {
    if (busy.value) return
    busy.value = true
    try {
      const result = await send(...input)
      if (page?.active !== false) await onSuccess?.(result, ...input)
    } catch (error) {
      if (!handleError?.(error)) ui.apiError(error)
    } finally {
      busy.value = false
    }
  }

  return { busy, run }
}

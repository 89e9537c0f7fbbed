import { getCurrentScope, ref } from 'vue'
import { useUiStore } from './ui'

interface Options<Input extends unknown[], Result> {
  /** Called only if the reader is still on the page, for example to leave it. */
  onSuccess?: (result: Result, ...input: Input) => unknown
  /** Returns true if it has shown the error itself, for example at a field. Other errors show a toast. */
  handleError?: (error: unknown) => boolean | void
}

/** Runs an action for a button. Presses are ignored while it is pending, and a failure shows one toast. */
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
      const hasLeftPage = page?.active === false
      if (!hasLeftPage) await onSuccess?.(result, ...input)
    } catch (error) {
      const isHandled = handleError?.(error)
      if (!isHandled) ui.apiError(error)
    } finally {
      busy.value = false
    }
  }

  return { busy, run }
}

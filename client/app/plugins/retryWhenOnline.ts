import { useDocumentVisibility, useIntervalFn, useOnline } from '@vueuse/core'
import { watch } from 'vue'

/** A network may be there before it works, and nobody tells when only the server comes back. */
const retryIntervalMs = 10_000

/** For what the server doesn't know yet: tries to tell it as soon as there may be a connection again. */
export function retryWhenOnline<Task>(getTask: () => Task | false | undefined, run: (task: Task) => unknown) {
  const online = useOnline()
  const visibility = useDocumentVisibility()
  const getDueTask = () => online.value && visibility.value === 'visible' && getTask()

  const attempt = () => {
    const task = getDueTask()
    if (task) void run(task)
  }
  watch(getDueTask, attempt, { immediate: true })
  useIntervalFn(attempt, retryIntervalMs)
}

import { useDocumentVisibility, useIntervalFn, useOnline } from '@vueuse/core'
import { watch } from 'vue'

/** No event fires when only the server is back, or a network starts to work, so retry regularly. */
const retryIntervalMs = 10_000

/** Runs a pending task, such as sending data, when the app is online and visible, until `getTask` returns none. */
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

import { onScopeDispose, ref, watch, type WatchSource } from 'vue'
import { latestOnly } from '@/core/latest'
import { canvasToPng } from './engine/canvas'

/** The address of a picture that is drawn anew with every change; the former one stays until the next is done. */
export function useSharePreview(ready: () => boolean, changes: WatchSource[], draw: () => Promise<HTMLCanvasElement>) {
  const preview = ref<string>()
  /** The latest picture didn't come about; `redraw` tries again. */
  const failed = ref(false)
  const startCall = latestOnly()

  function show(png?: Blob) {
    if (preview.value) URL.revokeObjectURL(preview.value)
    preview.value = png && URL.createObjectURL(png)
  }

  async function redraw() {
    const isNewest = startCall()
    failed.value = false
    if (!ready()) return
    try {
      const png = await canvasToPng(await draw())
      if (isNewest()) show(png)
    } catch (error) {
      if (!isNewest()) return
      console.error('[ruvo]', error)
      failed.value = true
    }
  }

  watch([ready, ...changes], redraw, { immediate: true })
  onScopeDispose(() => {
    startCall() // What is still being drawn comes too late.
    show()
  })
  return { preview, failed, redraw }
}

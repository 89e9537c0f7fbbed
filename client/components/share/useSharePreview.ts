import { onScopeDispose, ref, watch, type WatchSource } from 'vue'
import { latestOnly } from '@/core/latest'
import { canvasToPng } from './engine/canvas'

/** Returns the URL of a preview that is redrawn after each change. The previous preview stays visible until then. */
export function useSharePreview(
  isReady: () => boolean, changes: WatchSource[], draw: () => Promise<HTMLCanvasElement>,
) {
  const preview = ref<string>()
  /** Whether drawing the latest preview has failed. `redraw` tries again. */
  const failed = ref(false)
  const startCall = latestOnly()

  function replacePreview(png?: Blob) {
    if (preview.value) URL.revokeObjectURL(preview.value)
    preview.value = png && URL.createObjectURL(png)
  }

  async function redraw() {
    const isNewest = startCall()
    failed.value = false
    if (!isReady()) return
    try {
      const png = await canvasToPng(await draw())
      if (isNewest()) replacePreview(png)
    } catch (error) {
      if (!isNewest()) return
      console.error('[ruvo]', error)
      failed.value = true
    }
  }

  watch([isReady, ...changes], redraw, { immediate: true })
  onScopeDispose(() => {
    startCall() // Ignore previews that are still being drawn.
    replacePreview()
  })
  return { preview, failed, redraw }
}

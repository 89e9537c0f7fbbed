import { onScopeDispose, ref, watch, type WatchSource } from 'vue'
import { latestCall } from '@/core/latest'
import { canvasToPng } from './engine/canvas'

/** The address of a picture that is drawn anew with every change; the former one stays until the next is done. */
export function useSharePreview(ready: () => boolean, changes: WatchSource[], draw: () => Promise<HTMLCanvasElement>) {
  const preview = ref<string>()
  const takeTurn = latestCall()

  function show(png: Blob | null) {
    if (preview.value) URL.revokeObjectURL(preview.value)
    preview.value = png ? URL.createObjectURL(png) : undefined
  }

  watch([ready, ...changes], async () => {
    if (!ready()) return
    const isNewest = takeTurn()
    const canvas = await draw()
    if (!isNewest()) return
    const png = await canvasToPng(canvas).catch(() => null)
    if (isNewest()) show(png)
  }, { immediate: true })

  onScopeDispose(() => {
    takeTurn() // What is still being drawn comes too late.
    show(null)
  })
  return preview
}

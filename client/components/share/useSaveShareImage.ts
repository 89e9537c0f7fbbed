import { ref } from 'vue'
import type { MessageKey } from '@/i18n'
import { useUiStore } from '@/stores/ui'
import { canvasToPng } from './engine/canvas'
import { saveImageFile, shareImageFile } from './engine/files'

type Render = () => Promise<HTMLCanvasElement>

/** Message keys for the result. */
export interface ShareTexts {
  saved: MessageKey
  failed: MessageKey
}

export const defaultShareTexts: ShareTexts = { saved: 'shareImage.saved', failed: 'shareImage.failed' }

/** Draws an image, saves or shares it, and reports the result. */
export function useSaveShareImage(texts: () => ShareTexts = () => defaultShareTexts) {
  const ui = useUiStore()
  const busy = ref<'save' | 'share' | null>(null)

  /** `deliver` returns whether the image was downloaded. A message confirms downloads, since nothing else does. */
  async function renderAndDeliver(action: 'save' | 'share', render: Render, deliver: (png: Blob) => Promise<boolean>) {
    busy.value = action
    try {
      const png = await canvasToPng(await render())
      const wasDownloaded = await deliver(png)
      if (wasDownloaded) ui.toast(texts().saved, 'info')
    } catch (error) {
      console.error('[ruvo]', error)
      ui.toast(texts().failed)
    } finally {
      busy.value = null
    }
  }

  const save = (render: Render, name: string) => renderAndDeliver('save', render, png => saveImageFile(png, name))

  const share = (render: Render, name: string, title = '') =>
    renderAndDeliver('share', render, async png => await shareImageFile(png, name, title) === 'downloaded')

  return { busy, save, share }
}

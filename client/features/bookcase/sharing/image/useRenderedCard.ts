import { onScopeDispose, ref, shallowRef, watch, type Ref } from 'vue'
import type { ShareFormat } from '@/components/share/engine/formats'
import { latestCall } from '@/core/latest'
import { useUiStore } from '@/stores/ui'
import { renderBookcaseCard, type BookcaseCard } from './drawBookcaseCard'

interface RenderedCard {
  png: Blob
  format: ShareFormat
  /** For the preview. */
  url: string
  /** For whoever keeps the picture. */
  name: string
}

/** The picture of a card, drawn anew with every change; the former one stays until the next is done. */
export function useRenderedCard(card: Readonly<Ref<BookcaseCard | null>>) {
  const ui = useUiStore()
  const picture = shallowRef<RenderedCard>()
  const failed = ref(false)
  const takeTurn = latestCall()

  function show(next?: RenderedCard) {
    if (picture.value) URL.revokeObjectURL(picture.value.url)
    picture.value = next
  }

  watch(card, async asked => {
    const isNewest = takeTurn()
    if (!asked) return
    failed.value = false
    try {
      const png = await renderBookcaseCard(asked)
      const { format } = asked
      if (isNewest()) show({ png, format, url: URL.createObjectURL(png), name: `ruvo-boekenkast-${format}.png` })
    } catch {
      if (!isNewest()) return
      failed.value = true
      // The former picture stays, and doesn't show what was chosen.
      if (picture.value) ui.toast('kast.shareScreen.error')
    }
  }, { immediate: true })

  onScopeDispose(() => {
    takeTurn() // What is still being drawn comes too late.
    show()
  })

  return { picture, failed }
}

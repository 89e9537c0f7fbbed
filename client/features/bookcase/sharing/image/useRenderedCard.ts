import { onScopeDispose, ref, shallowRef, watch, type Ref } from 'vue'
import { latestCall } from '@/core/latest'
import { renderBookcaseCard, type BookcaseCard } from './drawBookcaseCard'

interface RenderedCard {
  png: Blob
  /** For the preview. */
  url: string
  /** For whoever keeps the picture. */
  name: string
}

/** The picture of a card, drawn anew with every change; the former one stays until the next is done. */
export function useRenderedCard(card: Readonly<Ref<BookcaseCard | null>>) {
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
      if (isNewest()) show({ png, url: URL.createObjectURL(png), name: `ruvo-boekenkast-${asked.format}.png` })
    } catch {
      if (isNewest()) failed.value = true
    }
  }, { immediate: true })

  onScopeDispose(() => {
    takeTurn() // What is still being drawn comes too late.
    show()
  })

  return { picture, failed }
}

import { useResizeObserver } from '@vueuse/core'
import { onBeforeUnmount, shallowRef, type Ref } from 'vue'
import type { UserBook } from '@contract/records'
import type { PlacedBook } from '@/utils/bookcase/bookcaseCases'
import { useScreenClass } from '@/utils/browser/screenClass'

/** The selected book of a shared bookcase. */
export interface PickedBook {
  item: UserBook
  /** Distance between its cover and the top of the page, in pixels. */
  top: number
  width: number
  /** Transform that puts the cover above its slot in the case. */
  from: string
  /** Top of the sheet if it is below the cover. Null on phones and in low windows, where it has its usual position. */
  sheetTop: number | null
}

/** Calculates the positions of the cover and of the sheet below it. */
function openCoverLayout(page: DOMRect, isPhone: boolean) {
  if (isPhone) return { top: 104, width: 166, sheetTop: null }
  const top = Math.max(24, Math.round(page.height / 2 - 353))
  const hasRoomForSheet = page.height >= 760
  return { top, width: 202, sheetTop: hasRoomForSheet ? Math.round(page.top + top + 326) : null }
}

/** Opens the selected book in front of the page, and hides it in the case meanwhile. */
export function usePickedBook(page: Readonly<Ref<HTMLElement | null>>) {
  const screenClass = useScreenClass()
  const isPhone = () => screenClass.value === 'phone'
  const picked = shallowRef<PickedBook | null>(null)
  let hiddenBook: HTMLElement | undefined

  function pick({ book: item }: PlacedBook, bookElement: HTMLElement) {
    if (!page.value) return
    close()
    const pageRect = page.value.getBoundingClientRect()
    const slotRect = bookElement.getBoundingClientRect()
    const layout = openCoverLayout(pageRect, isPhone())

    const x = slotRect.left - pageRect.left - (pageRect.width - layout.width) / 2
    const y = slotRect.top - pageRect.top - layout.top
    const scale = slotRect.width / layout.width
    picked.value = { item, from: `translate(${x}px, ${y}px) scale(${scale})`, ...layout }
    hiddenBook = bookElement
    hiddenBook.style.opacity = '0'
  }

  useResizeObserver(page, () => {
    if (!picked.value || !page.value) return
    picked.value = { ...picked.value, ...openCoverLayout(page.value.getBoundingClientRect(), isPhone()) }
  })

  function close() {
    hiddenBook?.style.removeProperty('opacity')
    hiddenBook = undefined
    picked.value = null
  }
  onBeforeUnmount(close)

  return { picked, pick, close }
}

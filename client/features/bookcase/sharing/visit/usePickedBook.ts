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
  /** Top of its sheet, or null if there isn't enough room below the cover. */
  dock: number | null
}

export function usePickedBook(page: Readonly<Ref<HTMLElement | null>>) {
  const screenClass = useScreenClass()
  const picked = shallowRef<PickedBook | null>(null)
  let place: HTMLElement | undefined

  /** Calculates the positions of the cover and of the sheet below it. */
  function restIn(around: DOMRect) {
    const isPhone = screenClass.value === 'phone'
    const top = isPhone ? 104 : Math.max(24, Math.round(around.height / 2 - 353))
    return {
      top,
      width: isPhone ? 166 : 202,
      dock: isPhone || around.height < 760 ? null : Math.round(around.top + top + 326),
    }
  }

  function pick({ book: item }: PlacedBook, element: HTMLElement) {
    if (!page.value) return
    close()
    const around = page.value.getBoundingClientRect()
    const start = element.getBoundingClientRect()
    const rest = restIn(around)

    const x = start.left - around.left - (around.width - rest.width) / 2
    const y = start.top - around.top - rest.top
    picked.value = { item, from: `translate(${x}px, ${y}px) scale(${start.width / rest.width})`, ...rest }
    place = element
    place.style.opacity = '0'
  }

  useResizeObserver(page, () => {
    if (picked.value && page.value) picked.value = { ...picked.value, ...restIn(page.value.getBoundingClientRect()) }
  })

  function close() {
    place?.style.removeProperty('opacity')
    place = undefined
    picked.value = null
  }
  onBeforeUnmount(close)

  return { picked, pick, close }
}

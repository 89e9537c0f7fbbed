import { onBeforeUnmount, shallowRef, type Ref } from 'vue'
import type { UserBook } from '@contract/records'
import type { PlacedBook } from '@/utils/bookcaseCases'
import { useScreenClass } from '@/utils/screenClass'

/** A book that has come out of its case, to be looked at. */
export interface PickedBook {
  item: UserBook
  /** Where its cover rests over the page. */
  top: number
  width: number
  /** Puts that cover over its place in the case. */
  from: string
  /** Where its sheet stands in the window, if there is room for both. */
  dock: number | null
}

export function usePickedBook(page: Readonly<Ref<HTMLElement | null>>) {
  const screenClass = useScreenClass()
  const picked = shallowRef<PickedBook | null>(null)
  let place: HTMLElement | undefined

  function pick({ book: item }: PlacedBook, element: HTMLElement) {
    if (!page.value) return
    const around = page.value.getBoundingClientRect()
    const start = element.getBoundingClientRect()
    const isPhone = screenClass.value === 'phone'
    const width = isPhone ? 166 : 202
    const top = isPhone ? 104 : Math.max(24, Math.round(around.height / 2 - 353))

    const x = start.left - around.left - (around.width - width) / 2
    const y = start.top - around.top - top
    picked.value = {
      item,
      top,
      width,
      from: `translate(${x}px, ${y}px) scale(${start.width / width})`,
      dock: isPhone || around.height < 760 ? null : Math.round(around.top + top + 326),
    }
    place = element
    place.style.opacity = '0'
  }

  function close() {
    place?.style.removeProperty('opacity')
    place = undefined
    picked.value = null
  }
  onBeforeUnmount(close)

  return { picked, pick, close }
}

import { useStyleTag } from '@vueuse/core'
import { computed, nextTick, onBeforeUnmount, ref, shallowRef, watch, type Ref } from 'vue'
import type { Id, UserBook } from '@contract/records'
import { useLibraryStore } from '@/stores/library'
import { prefersReducedMotion } from '@/utils/browser/motion'
import { useScreenClass } from '@/utils/browser/screenClass'
import type { ShownCaseView } from './useShownCase'

/** The cover of a selected book above the page, with its animation. */
export interface Flight {
  width: number
  height: number
  top: number
  /** Transform that puts it exactly above its slot in the case. */
  from: string
  /** Whether it moves out of the case, not back. */
  out: boolean
}

const sheetDelay = 360

const sizes = { phone: { width: 150, height: 225 }, tablet: { width: 180, height: 270 } }

/** Takes the selected book out of the case, with an animation, while its sheet is open. */
export function useBookFlight(books: Readonly<Ref<UserBook[]>>, view: ShownCaseView) {
  const library = useLibraryStore()
  const screenClass = useScreenClass()

  const pickedBook = shallowRef<UserBook | null>(null)
  /** The selected book with its current data. It stays selected even if it leaves the shelf. */
  const picked = computed({
    get: () => {
      const id = pickedBook.value?.id
      return id ? books.value.find(book => book.id === id) ?? library.books.get(id) ?? pickedBook.value : null
    },
    set: book => { pickedBook.value = book },
  })
  const flight = ref<Flight | null>(null)
  const sheetOpen = ref(false)
  /** Top of the sheet below the cover, on tablets with enough room. */
  const sheetTop = ref<number | null>(null)
  let sheetTimer: ReturnType<typeof setTimeout> | undefined

  function closeSheet() {
    clearTimeout(sheetTimer)
    sheetOpen.value = false
  }

  function drop() {
    closeSheet()
    flight.value = null
    picked.value = null
  }

  async function flyOut(book: UserBook) {
    const page = view.pageRect()
    if (screenClass.value === 'wide' || !page) return
    closeSheet()
    const isTablet = screenClass.value === 'tablet'
    const size = sizes[screenClass.value]
    const top = isTablet ? Math.max(24, Math.round(page.height / 2 - 330)) : 120
    sheetTop.value = isTablet && page.height >= 720 ? Math.round(page.top + top + size.height + 24) : null

    picked.value = book
    flight.value = { ...size, top, from: '', out: false }
    flight.value.from = transformTo(book.id)
    sheetTimer = setTimeout(() => { sheetOpen.value = true }, sheetDelay)
    await nextTick()
    // Force a layout, so that the animation starts from the slot.
    document.body.getBoundingClientRect()
    if (flight.value) flight.value.out = true
  }

  /** Returns the transform from the open cover to the slot of a book. */
  function transformTo(id: Id): string {
    const [page, place] = [view.pageRect(), view.bookRect(id)]
    if (!page || !place || !flight.value) return ''
    const { width, height, top } = flight.value
    const x = place.x - page.x - (page.width - width) / 2
    const y = place.y - page.y - top
    return `translate3d(${x}px, ${y}px, 0) scale(${place.width / width}, ${place.height / height})`
  }

  function close() {
    // A press before the sheet opens is the second one of a double tap.
    if (!sheetOpen.value || !picked.value || !flight.value) return
    // If the book was moved to another case, the element that opened the sheet is gone.
    view.focusBook(picked.value.id)
    closeSheet()
    const from = transformTo(picked.value.id)
    if (!from || prefersReducedMotion()) return drop()
    Object.assign(flight.value, { from, out: false })
  }

  // Hides the selected book in the case, or fades it while the column beside it shows the book. A style rule is used,
  // since its element changes when the reader turns the cases.
  const css = computed(() => picked.value
    ? `.pager [data-id="${picked.value.id}"] { opacity: ${screenClass.value === 'wide' ? 0.3 : 0} }`
    : '')
  useStyleTag(css)

  watch(() => screenClass.value === 'wide', isWide => {
    closeSheet()
    flight.value = null
    if (!isWide) picked.value = null
  })
  onBeforeUnmount(() => clearTimeout(sheetTimer))

  return { picked, flight, sheetOpen, sheetTop, flyOut, close, drop }
}

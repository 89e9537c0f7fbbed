import { useStyleTag } from '@vueuse/core'
import { computed, nextTick, onBeforeUnmount, ref, shallowRef, watch, type Ref } from 'vue'
import type { Id, UserBook } from '@contract/records'
import { useLibraryStore } from '@/stores/library'
import { prefersReducedMotion } from '@/utils/browser/motion'
import { useScreenClass } from '@/utils/browser/screenClass'
import type { ShownCaseView } from './useShownCase'

/** The cover that has left its place: where it rests over the page, and which way it goes. */
export interface Flight {
  width: number
  height: number
  top: number
  /** Puts it exactly over its place in the case. */
  from: string
  /** Away from the case, or back. */
  out: boolean
}

const sheetDelay = 360

const sizes = { phone: { width: 150, height: 225 }, tablet: { width: 180, height: 270 } }

/** The picked book of the tab on show: it leaves its place in the case for as long as it is looked at. */
export function useBookFlight(books: Readonly<Ref<UserBook[]>>, view: ShownCaseView) {
  const library = useLibraryStore()
  const screenClass = useScreenClass()

  const taken = shallowRef<UserBook | null>(null)
  /** As the case shows it; one that has left the tab stays in the reader's hands. */
  const picked = computed({
    get: () => {
      const id = taken.value?.id
      return id ? books.value.find(book => book.id === id) ?? library.books.get(id) ?? taken.value : null
    },
    set: book => { taken.value = book },
  })
  const flight = ref<Flight | null>(null)
  const sheetOpen = ref(false)
  /** Where the sheet stands under the flown cover, on tablets with room for both. */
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
    // Stands over its place for a moment, or there would be nothing to fly from.
    document.body.getBoundingClientRect()
    if (flight.value) flight.value.out = true
  }

  /** From where the flown cover rests to a book's place in the shown case. */
  function transformTo(id: Id): string {
    const [page, place] = [view.pageRect(), view.bookRect(id)]
    if (!page || !place || !flight.value) return ''
    const { width, height, top } = flight.value
    const x = place.x - page.x - (page.width - width) / 2
    const y = place.y - page.y - top
    return `translate3d(${x}px, ${y}px, 0) scale(${place.width / width}, ${place.height / height})`
  }

  function close() {
    // A press that comes before the sheet is the second of a double tap on the book.
    if (!sheetOpen.value || !picked.value || !flight.value) return
    // Moved to another case, it is no longer the element that opened the sheet.
    view.focusBook(picked.value.id)
    closeSheet()
    const from = transformTo(picked.value.id)
    if (!from || prefersReducedMotion()) return drop()
    Object.assign(flight.value, { from, out: false })
  }

  // In the case its place is empty while it is away, and faint while the column beside it shows the book. Cases are
  // drawn and left as the reader turns them: a rule holds for whichever element the book has.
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

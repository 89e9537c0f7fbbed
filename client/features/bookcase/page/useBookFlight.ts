import { useStyleTag } from '@vueuse/core'
import { computed, nextTick, onBeforeUnmount, ref, shallowRef, watch, type Ref } from 'vue'
import type { Id, UserBook } from '@contract/records'
import { useLibraryStore } from '@/stores/library'
import { prefersReducedMotion } from '@/utils/browser/motion'
import { useScreenClass } from '@/utils/browser/screenClass'
import { forceLayout, type ShownCaseView } from './useShownCase'

/** Cover of the selected book, which is drawn in front of the page, with its animation. */
export interface Flight {
  width: number
  height: number
  top: number
  /** Transform that puts the cover exactly above its slot in the case. */
  from: string
  /** Whether the cover flies out of the case. Otherwise, it flies back. */
  out: boolean
}

const sheetDelayMs = 360

const coverSizes = { phone: { width: 150, height: 225 }, tablet: { width: 180, height: 270 } }

/** Calculates where the open cover is on the page. The sheet is below it on tablets with enough room. */
function openCoverLayout(screenClass: 'phone' | 'tablet', page: DOMRect) {
  const size = coverSizes[screenClass]
  if (screenClass === 'phone') return { cover: { ...size, top: 120 }, sheetTop: null }
  const top = Math.max(24, Math.round(page.height / 2 - 330))
  const hasRoomForSheet = page.height >= 720
  return { cover: { ...size, top }, sheetTop: hasRoomForSheet ? Math.round(page.top + top + size.height + 24) : null }
}

/** Takes the selected book out of the case, with an animation, while its sheet is open. */
export function useBookFlight(books: Readonly<Ref<UserBook[]>>, view: ShownCaseView) {
  const library = useLibraryStore()
  const screenClass = useScreenClass()

  const selection = shallowRef<UserBook | null>(null)
  /** The selected book with its current data. It stays selected even if it leaves the shelf. */
  const pickedBook = computed({
    get: () => {
      const id = selection.value?.id
      if (!id) return null
      return books.value.find(book => book.id === id) ?? library.books.get(id) ?? selection.value
    },
    set: book => { selection.value = book },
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

  function deselect() {
    closeSheet()
    flight.value = null
    pickedBook.value = null
  }

  async function flyOut(book: UserBook) {
    const page = view.pageRect()
    if (screenClass.value === 'wide' || !page) return
    closeSheet()
    const layout = openCoverLayout(screenClass.value, page)
    sheetTop.value = layout.sheetTop

    pickedBook.value = book
    flight.value = { ...layout.cover, from: transformToSlot(book.id, layout.cover), out: false }
    sheetTimer = setTimeout(() => { sheetOpen.value = true }, sheetDelayMs)
    await nextTick()
    forceLayout() // The animation starts above the slot.
    if (flight.value) flight.value.out = true
  }

  /** Returns the transform from the open cover to the slot of a book. */
  function transformToSlot(id: Id, { width, height, top }: Pick<Flight, 'width' | 'height' | 'top'>): string {
    const [page, slot] = [view.pageRect(), view.bookRect(id)]
    if (!page || !slot) return ''
    const x = slot.x - page.x - (page.width - width) / 2
    const y = slot.y - page.y - top
    return `translate3d(${x}px, ${y}px, 0) scale(${slot.width / width}, ${slot.height / height})`
  }

  function flyBack() {
    // Ignore a press before the sheet has opened, since it is the second press of a double tap.
    if (!sheetOpen.value || !pickedBook.value || !flight.value) return
    // Focus the book itself. The pressed element is gone if the book was moved to another case.
    view.focusBook(pickedBook.value.id)
    closeSheet()
    const slotTransform = transformToSlot(pickedBook.value.id, flight.value)
    if (!slotTransform || prefersReducedMotion()) return deselect()
    Object.assign(flight.value, { from: slotTransform, out: false })
  }

  // Hides the selected book in the case, or fades it if the column beside it shows the book. A style rule is used,
  // since the book gets a new element when the reader turns to another case and back.
  const css = computed(() => pickedBook.value
    ? `.pager [data-id="${pickedBook.value.id}"] { opacity: ${screenClass.value === 'wide' ? 0.3 : 0} }`
    : '')
  useStyleTag(css)

  watch(() => screenClass.value === 'wide', isWide => {
    closeSheet()
    flight.value = null
    if (!isWide) pickedBook.value = null
  })
  onBeforeUnmount(() => clearTimeout(sheetTimer))

  return { pickedBook, flight, sheetOpen, sheetTop, flyOut, flyBack, deselect }
}

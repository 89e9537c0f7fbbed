import type { MaybeComputedElementRef } from '@vueuse/core'
import { storeToRefs } from 'pinia'
import { computed, nextTick, ref, shallowRef, watch } from 'vue'
import type { Book, UserBook } from '@contract/records'
import type { FlatLayout } from '@contract/shelfLayout'
import { plateTexts } from '@/components/bookcase/plateTexts'
import { useShelfPrivacy } from '@/components/share/useShelfPrivacy'
import { useTranslate } from '@/i18n'
import { useShelfStore } from '@/stores/bookcase'
import { bookRemoved } from '@/stores/events'
import { manualCases, type PlacedBook } from '@/utils/bookcase/bookcaseCases'
import type { Direction } from '@/utils/bookcase/bookcaseSlots'
import { prefersReducedMotion } from '@/utils/browser/motion'
import { useScreenClass } from '@/utils/browser/screenClass'
import type { useBookcase } from './useBookcase'
import { useBookDrag } from './useBookDrag'
import { useBookFlight } from './useBookFlight'
import { useShownCase } from './useShownCase'

interface HandledBooks {
  page: MaybeComputedElementRef
  bookcase: ReturnType<typeof useBookcase>
  /** Animates a cover from the case to the column beside it. */
  flyToColumn: (from: DOMRect) => void
}

/** Selecting and dragging books in the bookcase. */
export function useBookInteractions({ page, bookcase, flyToColumn: flyToColumn }: HandledBooks) {
  const { tab, caseIndex, all, dim, pages, plates, layout, place, possibleMoves, step, moveStatus } = bookcase
  const { current, skin } = storeToRefs(useShelfStore())
  const { t, locale } = useTranslate()
  const { canShare } = useShelfPrivacy()
  const screenClass = useScreenClass()
  const isWide = computed(() => screenClass.value === 'wide')

  /** Layout as it would be if the lifted book was dropped now. */
  const preview = shallowRef<FlatLayout<UserBook> | null>(null)
  const shownPages = computed(() =>
    preview.value ? manualCases(preview.value, skin.value, current.value.showDecor) : pages.value)
  const shownPlates = computed(() => preview.value
    ? plateTexts(shownPages.value, { tab: tab.value, sort: 'manual', locale: locale.value, t, dim: dim.value })
    : plates.value)
  const view = useShownCase({ page, pages: shownPages, caseIndex, skin })

  const { picked, flight, flyOut, ...sheet } = useBookFlight(all, view)
  const drag = useBookDrag({
    caseIndex, pages: shownPages, layout, preview, view, isBusy: () => flight.value !== null, place,
  })
  const dropSlot = computed(() => drag.liftedId.value === null ? null : view.slotOf(drag.liftedId.value))

  /** Case whose book is shown in the column. It changes only after the animation between cases. */
  const restingIndex = ref(caseIndex.value)
  watch([caseIndex, pages], ([index, cases], [, before], onCleanup) => {
    const rest = () => { restingIndex.value = index }
    if (cases !== before) return rest()
    const timer = setTimeout(rest, 300)
    onCleanup(() => clearTimeout(timer))
  })

  /** Book in the column on wide screens: the selected one, or the first of the case. */
  const columnBook = computed(() => picked.value ?? (isWide.value
    ? pages.value.find(({ index }) => index === restingIndex.value)
      ?.books.find(({ book }) => !dim.value?.has(book.id))?.book ?? null
    : null))

  async function pick({ book }: PlacedBook) {
    if (!drag.mayPick()) return
    moveStatus.value = ''
    if (!isWide.value) return flyOut(book)

    const from = view.bookRect(book.id)
    picked.value = book
    await nextTick()
    if (from && !prefersReducedMotion()) flyToColumn(from)
  }

  bookRemoved.on(view.focusCaseIfLost)

  /** Book whose cover is being chosen. */
  const coverBook = shallowRef<Book | null>(null)
  /** Opens the choice of covers, and closes the sheet of the book. */
  function chooseCover() {
    coverBook.value = columnBook.value?.book ?? null
    sheet.close()
  }

  /** Props and listeners of the book panel, for sheet and column. */
  const bookPanelProps = (book: UserBook) => ({
    book,
    tab: tab.value,
    shareable: canShare(book, tab.value),
    steps: picked.value ? possibleMoves(book) : undefined,
    moveStatus: moveStatus.value,
    onStep: (direction: Direction) => step(book, direction),
    onCover: chooseCover,
    onRemoved: sheet.drop,
    // The book may move to another shelf, but stays in the column.
    onStart: (started: UserBook) => { if (isWide.value) picked.value = started },
  })

  return {
    shownPages, shownPlates, dropSlot, drag, picked, flight, ...sheet, columnBook, coverBook, pick, bookPanelProps,
    focusCaseIfLost: view.focusCaseIfLost,
  }
}

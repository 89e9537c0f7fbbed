/*
 * Joins selecting, dragging and animating books into one set of state and handlers for the
 * bookcase page. During a drag, `preview` holds the changed layout, and the cases, plates and
 * measurements follow it instead of the stored order until the drop hands the result to `moveTo`.
 * A click goes through `pick`, which shows the book in the column on wide screens and otherwise
 * lets its cover fly out with a sheet. The two exclude each other: no drag starts while a cover is
 * out, and no click selects while a book is lifted or has just been dropped.
 */
import type { MaybeComputedElementRef } from '@vueuse/core'
import { storeToRefs } from 'pinia'
import { computed, nextTick, ref, shallowRef, watch, type Ref } from 'vue'
import type { Book, UserBook } from '@contract/records'
import type { FlatLayout } from '@contract/shelfLayout'
import { plateTexts } from '@/components/bookcase/plateTexts'
import { useShelfPrivacy } from '@/components/share/useShelfPrivacy'
import { useTranslate } from '@/i18n'
import { useShelfStore } from '@/stores/bookcase'
import { bookRemoved } from '@/stores/events'
import { manualCases, type CasePage, type PlacedBook } from '@/utils/bookcase/bookcaseCases'
import type { Direction } from '@/utils/bookcase/bookcaseSlots'
import { prefersReducedMotion } from '@/utils/browser/motion'
import { useScreenClass } from '@/utils/browser/screenClass'
import type { useBookcase } from './useBookcase'
import { useBookDrag } from './useBookDrag'
import { useBookFlight } from './useBookFlight'
import { useShownCase } from './useShownCase'

interface BookInteractions {
  page: MaybeComputedElementRef
  bookcase: ReturnType<typeof useBookcase>
  /** Animates a cover from the case to the column beside it. */
  flyToColumn: (from: DOMRect) => void
}

/** Lets the reader select and drag books in the bookcase. */
export function useBookInteractions({ page, bookcase, flyToColumn }: BookInteractions) {
  const {
    tab, caseIndex, all: allBooks, dim: hiddenIds, pages: cases, plates, layout, moveTo, possibleSteps,
    moveOneStep, moveStatus,
  } = bookcase
  const { current, skin } = storeToRefs(useShelfStore())
  const { t, locale } = useTranslate()
  const { canShare } = useShelfPrivacy()
  const screenClass = useScreenClass()
  const hasBookColumn = computed(() => screenClass.value === 'wide')

  /** Layout as it would be if the lifted book was dropped now. */
  const preview = shallowRef<FlatLayout<UserBook> | null>(null)
  const shownCases = computed(() =>
    preview.value ? manualCases(preview.value, skin.value, current.value.showDecor) : cases.value)
  // The preview counts as manually sorted whatever sorting is chosen, since a drop stores a manual
  // position.
  const shownPlates = computed(() => {
    if (!preview.value) return plates.value
    const options = { tab: tab.value, sort: 'manual', locale: locale.value, t, hiddenIds: hiddenIds.value } as const
    return plateTexts(shownCases.value, options)
  })
  // Measures the shown cases, not the stored ones, so that a dropped book lands in its slot of the
  // preview.
  const view = useShownCase({ page, cases: shownCases, caseIndex, skin })

  const { pickedBook, flight, sheetOpen, sheetTop, flyOut, flyBack, deselect } = useBookFlight(allBooks, view)
  // `flight` stays null on wide screens, so there a book can be dragged even while one is
  // selected.
  const drag = useBookDrag({
    caseIndex, cases: shownCases, layout, preview, view, isBusy: () => flight.value !== null, moveTo,
  })
  const dropSlot = computed(() => drag.liftedId.value === null ? null : view.slotOf(drag.liftedId.value))

  // Uses the stored cases, so that the column doesn't change with each step of a drag.
  const visibleIndex = useIndexAfterAnimation(caseIndex, cases)
  // Null if the case is missing or all its books are hidden.
  const firstBookOfCase = computed(() => {
    const visibleCase = cases.value.find(({ index }) => index === visibleIndex.value)
    return visibleCase?.books.find(({ book }) => !hiddenIds.value?.has(book.id))?.book ?? null
  })
  const columnBook = computed(() => pickedBook.value ?? (hasBookColumn.value ? firstBookOfCase.value : null))

  async function pick({ book }: PlacedBook) {
    if (!drag.mayPick()) return
    // The message belongs to the last move and would otherwise appear in the panel of the newly
    // picked book.
    moveStatus.value = ''
    if (!hasBookColumn.value) return flyOut(book)

    // Measured before the selection changes the page. The flight starts after `nextTick`, when the
    // column has rendered the book. Without a slot, the book is selected without animation.
    const slotRect = view.bookRect(book.id)
    pickedBook.value = book
    await nextTick()
    if (slotRect && !prefersReducedMotion()) flyToColumn(slotRect)
  }

  bookRemoved.on(view.focusCaseIfLost)

  /** Book whose cover is being chosen. */
  const coverBook = shallowRef<Book | null>(null)
  /** Opens the choice of covers, and closes the sheet of the book. */
  function chooseCover() {
    // Must be read before `flyBack`, which may deselect at once, for example with reduced motion,
    // and `columnBook` would then no longer be this book.
    coverBook.value = columnBook.value?.book ?? null
    flyBack()
  }

  /** Selects a started book, so that it stays in the column even if it moves to another shelf. */
  function keepInColumn(startedBook: UserBook) {
    // The column may show the book only because it is the first of its case. Once selected, it
    // stays even after leaving the shelf.
    if (hasBookColumn.value) pickedBook.value = startedBook
  }

  /** Props and listeners of the book panel, for sheet and column. */
  const bookPanelProps = (book: UserBook) => ({
    book,
    tab: tab.value,
    shareable: canShare(book, tab.value),
    steps: pickedBook.value ? possibleSteps(book) : undefined,
    moveStatus: moveStatus.value,
    onStep: (direction: Direction) => moveOneStep(book, direction),
    onCover: chooseCover,
    onRemoved: deselect,
    onStart: keepInColumn,
  })

  return {
    shownCases, shownPlates, dropSlot, drag, pickedBook, flight, sheetOpen, sheetTop, flyBack, deselect, columnBook,
    coverBook, pick, bookPanelProps, focusCaseIfLost: view.focusCaseIfLost,
  }
}

/** Index of the visible case. It changes only after the animation between two cases. */
function useIndexAfterAnimation(caseIndex: Readonly<Ref<number>>, cases: Readonly<Ref<CasePage[]>>) {
  const animationMs = 300
  const visibleIndex = ref(caseIndex.value)
  // A turn from case 0 to 1 takes effect after 300 ms. Turning on to 2 within that time cancels
  // the first timer, so the index goes straight from 0 to 2. A new `cases` array, compared by
  // identity, updates the index at once and also cancels a waiting timer.
  watch([caseIndex, cases], ([index, newCases], [, previousCases], onCleanup) => {
    const updateIndex = () => { visibleIndex.value = index }
    const isAnimated = newCases === previousCases
    if (!isAnimated) return updateIndex()
    const timer = setTimeout(updateIndex, animationMs)
    onCleanup(() => clearTimeout(timer))
  })
  return visibleIndex
}

import { storeToRefs } from 'pinia'
import { computed, nextTick, ref, type Ref } from 'vue'
import type { ShelfSort } from '@contract/keys'
import type { Id, UserBook } from '@contract/records'
import { manualSlotOrder, swapIntoSlot, type FlatLayout } from '@contract/shelfLayout'
import { useTranslate, type MessageKey } from '@/i18n'
import { useShelfStore } from '@/stores/bookcase'
import { useUiStore } from '@/stores/ui'
import { casesToLayout, manualCaseCount } from '@/utils/bookcase/bookcaseCases'
import { caseSlots, slotNeighbour, slotPosition, type Direction } from '@/utils/bookcase/bookcaseSlots'
import type { useShelfCases } from './useShelfCases'

type Layout = FlatLayout<UserBook>

interface Move {
  tab: string
  id: Id
  before: Layout
  after: Layout
}

const indexIn = (layout: Layout, id: Id) => layout.findIndex(book => book?.id === id)
const isSameLayout = (one: Layout, other: Layout) =>
  one.length === other.length && one.every((book, index) => book?.id === other[index]?.id)

/** Moves books to other slots. The first move in a sorted bookcase turns its current order into a manual one. */
export function usePlacing(
  tab: Readonly<Ref<string>>, shelfCases: ReturnType<typeof useShelfCases>, caseIndex: Ref<number>,
) {
  const { all: allBooks, sorted: sortedBooks, pages: cases } = shelfCases
  const shelf = useShelfStore()
  const ui = useUiStore()
  const { t } = useTranslate()
  const { current, skin } = storeToRefs(shelf)

  const showDecor = computed(() => current.value.showDecor)
  const slotsPerCase = computed(() => caseSlots(skin.value, showDecor.value).length)
  const layout = computed<Layout>(() => current.value.sort === 'manual'
    ? manualSlotOrder(allBooks.value)
    : casesToLayout(cases.value, sortedBooks.value, skin.value, showDecor.value))

  const pendingMoves = ref(0)
  const placing = computed(() => pendingMoves.value > 0)

  /** New position of the last moved book, for screen readers. */
  const moveStatus = ref('')

  /** Sends a move, and returns whether it succeeded. */
  async function saveMove(sendMove: () => Promise<unknown>): Promise<boolean> {
    moveStatus.value = ''
    pendingMoves.value++
    try {
      await sendMove()
      return true
    } catch (error) {
      moveStatus.value = ''
      ui.apiError(error)
      return false
    } finally {
      await nextTick() // Watchers of the sorting run first, and check `placing`.
      pendingMoves.value--
    }
  }

  /** Removes the previous undo message, since only the last move and the switch to a manual order can be undone. */
  function dismissUndo() {
    for (const toast of ui.toasts) if (toast.key === 'kast.move.moved') ui.dismiss(toast.id)
  }

  async function moveTo(id: Id, target: number, { before, after }: Pick<Move, 'before' | 'after'>) {
    const { sort } = current.value
    const switchesToManual = sort !== 'manual'
    const earlierOrder = switchesToManual ? earlierManualOrder() : null
    const layoutToSaveFirst = switchesToManual ? before : undefined

    const move: Move = { tab: tab.value, id, before, after }
    const isMoved = await saveMove(() => shelf.place(move.tab, id, target, after, layoutToSaveFirst))
    if (!isMoved) return
    if (switchesToManual) offerUndo('kast.move.manual', () => undoSwitchToManual(move, sort, earlierOrder))
    else offerUndo('kast.move.moved', () => undoMove(move))
  }

  function offerUndo(message: MessageKey, undo: () => Promise<unknown>) {
    dismissUndo()
    ui.toast(message, 'info', {}, { key: 'kast.move.undo', run: () => void saveMove(undo) })
  }

  /** Returns the manual order that the reader had before choosing another sorting, if any. */
  function earlierManualOrder(): Layout | null {
    const hasPositions = allBooks.value.some(({ position }) => position !== null)
    return hasPositions ? manualSlotOrder(allBooks.value) : null
  }

  const savedLayout = ({ tab }: Move) => manualSlotOrder(shelf.tabs[tab] ?? [])

  /** Moves only this book back, unless another device has moved it again. */
  async function undoMove(move: Move) {
    const { tab, id, before, after } = move
    await shelf.loadTab(tab)
    const currentLayout = savedLayout(move)
    const hasMovedAgain = indexIn(currentLayout, id) !== indexIn(after, id)
    if (hasMovedAgain) return
    const formerIndex = indexIn(before, id)
    await shelf.place(tab, id, formerIndex, swapIntoSlot(currentLayout, id, formerIndex))
  }

  /** Restores the sorting. Also restores the earlier manual order if no book has been moved since the switch. */
  async function undoSwitchToManual(move: Move, sort: ShelfSort, earlierOrder: Layout | null) {
    const { tab, id, after } = move
    dismissUndo()
    if (earlierOrder) await shelf.loadTab(tab) // Another device may have moved a book.
    const restoresOrder = earlierOrder && isSameLayout(savedLayout(move), after)
    const requests = [
      restoresOrder && shelf.place(tab, id, indexIn(earlierOrder, id), earlierOrder, earlierOrder),
      shelf.patchSettings({ sort }),
    ]
    // Wait for both responses even if one of the requests fails.
    await Promise.allSettled(requests)
    await Promise.all(requests)
  }

  function neighbourSlot(book: UserBook, direction: Direction): number | null {
    const index = indexIn(layout.value, book.id)
    const caseCount = manualCaseCount(layout.value, slotsPerCase.value)
    return index < 0 ? null : slotNeighbour(skin.value, showDecor.value, index, direction, caseCount)
  }
  const possibleSteps = (book: UserBook): Record<Direction, boolean> => ({
    left: neighbourSlot(book, 'left') !== null,
    right: neighbourSlot(book, 'right') !== null,
    up: neighbourSlot(book, 'up') !== null,
    down: neighbourSlot(book, 'down') !== null,
  })

  function moveOneStep(book: UserBook, direction: Direction) {
    const target = neighbourSlot(book, direction)
    if (target === null) return
    const before = layout.value
    void moveTo(book.id, target, { before, after: swapIntoSlot(before, book.id, target) })
    caseIndex.value = Math.floor(target / slotsPerCase.value)
    const position = slotPosition(skin.value, showDecor.value, target)
    // Count only the cases that are shown. Those without visible books are left out.
    const visibleCaseNumber = cases.value.findIndex(({ index }) => index === caseIndex.value) + 1
    moveStatus.value = t('kast.move.place', { title: book.book.title, ...position, c: visibleCaseNumber })
  }

  return { layout, placing, moveTo, possibleSteps, moveOneStep, moveStatus }
}

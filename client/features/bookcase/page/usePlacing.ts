import { storeToRefs } from 'pinia'
import { computed, nextTick, ref, type Ref } from 'vue'
import type { Id, UserBook } from '@contract/records'
import { manualSlotOrder, swapIntoSlot, type FlatLayout } from '@contract/shelfLayout'
import { useTranslate } from '@/i18n'
import { useShelfStore } from '@/stores/bookcase'
import { useUiStore } from '@/stores/ui'
import { casesToLayout, manualCaseCount } from '@/utils/bookcase/bookcaseCases'
import { caseSlots, slotNeighbour, slotPosition, type Direction } from '@/utils/bookcase/bookcaseSlots'
import type { useShelfCases } from './useShelfCases'

type Layout = FlatLayout<UserBook>

const indexIn = (layout: Layout, id: Id) => layout.findIndex(book => book?.id === id)
const isSame = (one: Layout, other: Layout) =>
  one.length === other.length && one.every((book, index) => book?.id === other[index]?.id)

/** Gives a book a place by hand. From then on the bookcase keeps the order in which the reader sees it. */
export function usePlacing(
  tab: Readonly<Ref<string>>, { all, sorted, pages }: ReturnType<typeof useShelfCases>, caseIndex: Ref<number>,
) {
  const shelf = useShelfStore()
  const ui = useUiStore()
  const { t } = useTranslate()
  const { current, skin } = storeToRefs(shelf)

  const showDecor = computed(() => current.value.showDecor)
  const placesPerCase = computed(() => caseSlots(skin.value, showDecor.value).length)
  const layout = computed<Layout>(() => current.value.sort === 'manual'
    ? manualSlotOrder(all.value)
    : casesToLayout(pages.value, sorted.value, skin.value, showDecor.value))

  /** How many changes of the arrangement are under way: meanwhile the reader stays at the case. */
  const placing = ref(0)

  /** Where the last step brought a book, for those who don't see it. */
  const moveStatus = ref('')

  async function rearrange(change: () => Promise<unknown>): Promise<boolean> {
    moveStatus.value = ''
    placing.value++
    try {
      await change()
      return true
    } catch (error) {
      moveStatus.value = ''
      ui.apiError(error)
      return false
    } finally {
      await nextTick()
      placing.value--
    }
  }

  /** Of several moves in a row the last can be taken back; one such message is enough. */
  function dismissMoved() {
    for (const toast of ui.toasts) if (toast.key === 'kast.move.moved') ui.dismiss(toast.id)
  }

  async function place(id: Id, target: number, next: Layout, before: Layout) {
    const { sort } = current.value
    const key = tab.value
    const isKnown = sort === 'manual' && before.every((book, index) => !book || book.position === index)
    // An order that the reader made by hand earlier, and left for another, would be lost.
    const earlier = sort !== 'manual' && all.value.some(({ position }) => position !== null)
      ? manualSlotOrder(all.value)
      : null

    const done = await rearrange(() => shelf.place(key, id, target, next, isKnown ? undefined : before))
    if (!done) return
    dismissMoved()
    ui.toast(sort === 'manual' ? 'kast.move.moved' : 'kast.move.manual', 'info', {}, {
      key: 'kast.move.undo',
      run: () => void rearrange(async () => {
        const putBack = (old: Layout) => shelf.place(key, id, indexIn(old, id), old, old)
        // What another device has arranged meanwhile stays so: the book alone goes back.
        const now = manualSlotOrder(shelf.tabs[key] ?? [])
        const isAsLeft = isSame(now, next)
        if (sort === 'manual') {
          const from = indexIn(before, id)
          return isAsLeft ? putBack(before) : shelf.place(key, id, from, swapIntoSlot(now, id, from))
        }
        dismissMoved()
        // Both are sent one after the other, and shown as one change, which is over when both are answered.
        const changes = [earlier && isAsLeft && putBack(earlier), shelf.patchSettings({ sort })]
        await Promise.allSettled(changes)
        await Promise.all(changes)
      }),
    })
  }

  const targetOf = (book: UserBook, direction: Direction) => {
    const index = indexIn(layout.value, book.id)
    const cases = manualCaseCount(layout.value, placesPerCase.value)
    return index < 0 ? null : slotNeighbour(skin.value, showDecor.value, index, direction, cases)
  }
  const possibleMoves = (book: UserBook): Record<Direction, boolean> => ({
    left: targetOf(book, 'left') !== null,
    right: targetOf(book, 'right') !== null,
    up: targetOf(book, 'up') !== null,
    down: targetOf(book, 'down') !== null,
  })

  function step(book: UserBook, direction: Direction) {
    const target = targetOf(book, direction)
    if (target === null) return
    const before = layout.value
    void place(book.id, target, swapIntoSlot(before, book.id, target), before)
    caseIndex.value = Math.floor(target / placesPerCase.value)
    moveStatus.value = t('kast.move.place', {
      title: book.book.title,
      ...slotPosition(skin.value, showDecor.value, target),
      // As the bookcase counts them, without those that hold nothing of the period.
      c: pages.value.findIndex(({ index }) => index === caseIndex.value) + 1,
    })
  }

  return { layout, placing, place, possibleMoves, step, moveStatus }
}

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

/** Moves books to other slots. The first move switches the bookcase to its current order as a manual one. */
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

  /** Number of pending moves. Meanwhile, a change of the sorting doesn't lead back to the first case. */
  const placing = ref(0)

  /** New position of the last moved book, for screen readers. */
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

  /** Removes the previous message with "Undo", since only the last move can be undone. */
  function dismissMoved() {
    for (const toast of ui.toasts) if (toast.key === 'kast.move.moved') ui.dismiss(toast.id)
  }

  async function place(id: Id, target: number, next: Layout, before: Layout) {
    const { sort } = current.value
    const key = tab.value
    const isKnown = sort === 'manual' && before.every((book, index) => !book || book.position === index)
    // Remember an earlier manual order, which this move replaces.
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
        // If another device has changed the order meanwhile, only move this book back.
        const now = manualSlotOrder(shelf.tabs[key] ?? [])
        const isAsLeft = isSame(now, next)
        if (sort === 'manual') {
          const from = indexIn(before, id)
          return isAsLeft ? putBack(before) : shelf.place(key, id, from, swapIntoSlot(now, id, from))
        }
        dismissMoved()
        // Send both changes, and wait for both responses even if one of them fails.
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
      // Number of the case as shown, without those that are left out.
      c: pages.value.findIndex(({ index }) => index === caseIndex.value) + 1,
    })
  }

  return { layout, placing, place, possibleMoves, step, moveStatus }
}

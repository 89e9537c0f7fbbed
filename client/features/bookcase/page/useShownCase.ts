import { unrefElement, type MaybeComputedElementRef } from '@vueuse/core'
import { nextTick, type Ref } from 'vue'
import { bookcaseSkins, type SkinId } from '@contract/bookcases'
import type { Id } from '@contract/records'
import { focusIfLost } from '@/components/layout/focus'
import type { CasePage } from '@/utils/bookcase/bookcaseCases'

interface ShownCase {
  page: MaybeComputedElementRef
  pages: Readonly<Ref<CasePage[]>>
  caseIndex: Readonly<Ref<number>>
  skin: Readonly<Ref<SkinId>>
}

/** Positions of the page, the bookcase and its books on the screen. */
export function useShownCase({ page, pages, caseIndex, skin }: ShownCase) {
  const pageElement = () => unrefElement(page) as HTMLElement | null | undefined
  const pager = () => pageElement()?.querySelector<HTMLElement>('.pager')

  const pageRect = () => pageElement()?.getBoundingClientRect()
  const caseRect = () => pager()?.getBoundingClientRect()

  const slotOf = (id: Id) =>
    pages.value.find(({ index }) => index === caseIndex.value)?.books.find(({ book }) => book.id === id)?.slot ?? null

  /** Returns where the slot of a book is on the screen, or will be after a running animation of the case. */
  function bookRect(id: Id): DOMRect | null {
    const slot = slotOf(id)
    const box = slot === null ? undefined : bookcaseSkins[skin.value].slots[slot]
    const around = caseRect()
    if (!box || !around) return null
    const [across, down] = [around.width / 100, around.height / 100]
    return new DOMRect(around.x + box.x * across, around.y + box.y * down, box.w * across, box.h * down)
  }

  /** Focuses a book, or the case if the book isn't in it. */
  function focusBook(id: Id) {
    const book = pager()?.querySelector<HTMLElement>(`[aria-hidden="false"] [data-id="${id}"]`)
    ;(book ?? pager())?.focus({ preventScroll: true })
  }

  /** Focuses the case if the focused element has disappeared. */
  async function focusCaseIfLost() {
    await nextTick()
    focusIfLost(pager())
  }

  return { pageRect, caseRect, slotOf, bookRect, focusBook, focusCaseIfLost }
}

export type ShownCaseView = ReturnType<typeof useShownCase>

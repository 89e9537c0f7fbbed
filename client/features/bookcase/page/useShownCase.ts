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

/** Where the page, the bookcase and its books are on the screen. */
export function useShownCase({ page, pages, caseIndex, skin }: ShownCase) {
  const pageElement = () => unrefElement(page) as HTMLElement | null | undefined
  const pager = () => pageElement()?.querySelector<HTMLElement>('.pager')

  const pageRect = () => pageElement()?.getBoundingClientRect()
  const caseRect = () => pager()?.getBoundingClientRect()

  const slotOf = (id: Id) =>
    pages.value.find(({ index }) => index === caseIndex.value)?.books.find(({ book }) => book.id === id)?.slot ?? null

  /** The place of a book in the shown case, where it comes to rest when the case is still gliding in. */
  function bookRect(id: Id): DOMRect | null {
    const slot = slotOf(id)
    const box = slot === null ? undefined : bookcaseSkins[skin.value].slots[slot]
    const around = caseRect()
    if (!box || !around) return null
    const [across, down] = [around.width / 100, around.height / 100]
    return new DOMRect(around.x + box.x * across, around.y + box.y * down, box.w * across, box.h * down)
  }

  /** The keyboard goes on from a book, or from the case when the book isn't in it. */
  function focusBook(id: Id) {
    const book = pager()?.querySelector<HTMLElement>(`[aria-hidden="false"] [data-id="${id}"]`)
    ;(book ?? pager())?.focus({ preventScroll: true })
  }

  /** The keyboard goes on from the case when what it was at is gone. */
  async function focusCaseIfLost() {
    await nextTick()
    focusIfLost(pager())
  }

  return { pageRect, caseRect, slotOf, bookRect, focusBook, focusCaseIfLost }
}

export type ShownCaseView = ReturnType<typeof useShownCase>

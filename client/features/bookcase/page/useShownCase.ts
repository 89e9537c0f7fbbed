import { unrefElement, type MaybeComputedElementRef } from '@vueuse/core'
import { nextTick, type Ref } from 'vue'
import { bookcaseSkins, type SkinId } from '@contract/bookcases'
import type { Id } from '@contract/records'
import { focusIfLost } from '@/components/layout/focus'
import type { CasePage } from '@/utils/bookcase/bookcaseCases'

interface ShownCase {
  page: MaybeComputedElementRef
  cases: Readonly<Ref<CasePage[]>>
  caseIndex: Readonly<Ref<number>>
  skin: Readonly<Ref<SkinId>>
}

/** Positions of the page, the bookcase and its books on the screen. */
export function useShownCase({ page, cases, caseIndex, skin }: ShownCase) {
  const pageElement = () => unrefElement(page) as HTMLElement | null | undefined
  const caseElement = () => pageElement()?.querySelector<HTMLElement>('.pager')

  const pageRect = () => pageElement()?.getBoundingClientRect()
  const caseRect = () => caseElement()?.getBoundingClientRect()

  function slotOf(id: Id): number | null {
    const shownCase = cases.value.find(({ index }) => index === caseIndex.value)
    return shownCase?.books.find(({ book }) => book.id === id)?.slot ?? null
  }

  /** Returns where the slot of a book is on the screen, or will be after a running animation of the case. */
  function bookRect(id: Id): DOMRect | null {
    const slot = slotOf(id)
    const slotInPercent = slot === null ? undefined : bookcaseSkins[skin.value].slots[slot]
    const frame = caseRect()
    if (!slotInPercent || !frame) return null
    const { x, y, w, h } = slotInPercent
    const onePercent = { x: frame.width / 100, y: frame.height / 100 }
    return new DOMRect(frame.x + x * onePercent.x, frame.y + y * onePercent.y, w * onePercent.x, h * onePercent.y)
  }

  /** Focuses a book, or the case if the book isn't in it. */
  function focusBook(id: Id) {
    const bookElement = caseElement()?.querySelector<HTMLElement>(`[aria-hidden="false"] [data-id="${id}"]`)
    const target = bookElement ?? caseElement()
    target?.focus({ preventScroll: true })
  }

  /** Focuses the case if the focused element has disappeared. */
  async function focusCaseIfLost() {
    await nextTick()
    focusIfLost(caseElement())
  }

  return { pageRect, caseRect, slotOf, bookRect, focusBook, focusCaseIfLost }
}

/** Makes the browser apply the current styles, so that the next change is animated from them. */
export const forceLayout = () => { document.body.getBoundingClientRect() }

export type ShownCaseView = ReturnType<typeof useShownCase>

import { storeToRefs } from 'pinia'
import { computed, nextTick, onBeforeUnmount, reactive, ref, shallowRef, type Ref } from 'vue'
import type { Id, UserBook } from '@contract/records'
import { swapIntoSlot, type FlatLayout } from '@contract/shelfLayout'
import { hapticTap } from '@/core/phone/haptics'
import { useShelfStore } from '@/stores/bookcase'
import type { CasePage, PlacedBook } from '@/utils/bookcase/bookcaseCases'
import { layoutIndex, nearestSlot } from '@/utils/bookcase/bookcaseSlots'
import { classifyPress, createEdgePager, edgeZone, type EdgeSide } from '@/utils/bookcase/bookLifting'
import { prefersReducedMotion } from '@/utils/browser/motion'
import { forceLayout, type ShownCaseView } from './useShownCase'

type Layout = FlatLayout<UserBook>

/** Copy of the lifted book in front of the page. The book's slot in the case looks empty meanwhile. */
export interface LiftedCopy {
  book: UserBook
  /** Original position within the page, in pixels. */
  left: number
  top: number
  w: number
  h: number
  /** Offset while dragging, and scale for the slot in which it is dropped. */
  x: number
  y: number
  scale: [number, number]
  tilt: number
  phase: 'inSlot' | 'lifted' | 'landing' | 'landed'
}

interface Press {
  placed: PlacedBook
  pointerId: number
  x: number
  y: number
  abortController: AbortController
}

interface BookDrag {
  caseIndex: Ref<number>
  cases: Readonly<Ref<CasePage[]>>
  layout: Readonly<Ref<Layout>>
  /** Layout with the lifted book at its current position. */
  preview: Ref<Layout | null>
  view: ShownCaseView
  /** Whether another book is open. */
  isBusy: () => boolean
  moveTo: (id: Id, target: number, layouts: { before: Layout, after: Layout }) => void
}

const liftDelayMs = 400
/** Time after a drop in which clicks are ignored, so that the drop doesn't open the book. */
const ignoreClicksMs = 400
const landedRingMs = 600

const copyInSlot = (book: UserBook, slotRect: DOMRect, pageRect: DOMRect): LiftedCopy => ({
  book, left: slotRect.x - pageRect.x, top: slotRect.y - pageRect.y, w: slotRect.width, h: slotRect.height,
  x: 0, y: 0, scale: [1, 1], tilt: -3, phase: 'inSlot',
})

/** Lets the reader drag a book to another slot after a long press. The book in that slot takes its place. */
export function useBookDrag({ caseIndex, cases, layout, preview, view, isBusy, moveTo }: BookDrag) {
  const { current, skin } = storeToRefs(useShelfStore())
  const showDecor = computed(() => current.value.showDecor)

  let press: Press | null = null
  let pointer = { x: 0, y: 0 }
  let isOverCase = false
  let ignoreClicksUntil = 0
  const landingTimers: ReturnType<typeof setTimeout>[] = []

  const layoutBeforeDrag = shallowRef<Layout | null>(null)
  const liftedId = ref<Id | null>(null)
  const liftedCopy = ref<LiftedCopy | null>(null)
  const edge = ref<EdgeSide>(0)

  const edgePager = createEdgePager(async side => {
    const nextIndex = caseIndex.value + side
    if (nextIndex < 0 || nextIndex >= cases.value.length) return
    caseIndex.value = nextIndex
    await nextTick()
    updatePreview()
  })

  /** Shows the next case at this side after a while, and then one after the other. */
  function turnCasesTowards(side: EdgeSide) {
    edge.value = side
    edgePager.set(side)
  }
  const stopTurningCases = () => turnCasesTowards(0)

  const runAfter = (delayMs: number, callback: () => void) => { landingTimers.push(setTimeout(callback, delayMs)) }

  function endPress() {
    press?.abortController.abort()
    press = null
  }

  function startPress(placed: PlacedBook, event: PointerEvent) {
    const isMainButton = event.button === 0
    if (liftedId.value || isBusy() || !isMainButton) return
    endPress()
    const abortController = new AbortController()
    press = { placed, pointerId: event.pointerId, x: event.clientX, y: event.clientY, abortController }
    pointer = { x: press.x, y: press.y }

    const { signal } = abortController
    const liftTimer = setTimeout(liftBook, liftDelayMs)
    signal.addEventListener('abort', () => clearTimeout(liftTimer))
    window.addEventListener('pointermove', followPointer, { signal })
    window.addEventListener('pointerup', dropBook, { signal })
    window.addEventListener('pointercancel', dropBook, { signal })
    // Listen on the pressed element, since it still receives the touch events after the book has left the case.
    event.target?.addEventListener('touchmove', preventScroll, { signal, passive: false })
  }

  /** Prevents scrolling while a book is lifted. */
  function preventScroll(event: Event) {
    if (liftedId.value && event.cancelable) event.preventDefault()
  }

  function liftBook() {
    if (!press) return
    const { book } = press.placed
    const slotRect = view.bookRect(book.id)
    const pageRect = view.pageRect()
    const isOnShelf = layout.value.some(other => other?.id === book.id)
    const [dragX, dragY] = [pointer.x - press.x, pointer.y - press.y]
    const isHeldStill = classifyPress(liftDelayMs, dragX, dragY) === 'lift'
    if (!slotRect || !pageRect || !isOnShelf || !isHeldStill) return endPress()

    landingTimers.forEach(clearTimeout)
    layoutBeforeDrag.value = layout.value
    preview.value = layout.value
    liftedId.value = book.id
    isOverCase = true
    liftedCopy.value = reactive({ ...copyInSlot(book, slotRect, pageRect), x: dragX, y: dragY })
    void hapticTap()
    requestAnimationFrame(() => {
      forceLayout()
      if (liftedCopy.value?.phase === 'inSlot') liftedCopy.value.phase = 'lifted'
    })
  }

  function followPointer({ pointerId, clientX, clientY }: PointerEvent) {
    if (!press || pointerId !== press.pointerId) return
    const horizontalMovement = clientX - pointer.x
    pointer = { x: clientX, y: clientY }
    const [dragX, dragY] = [clientX - press.x, clientY - press.y]
    if (!liftedId.value || !liftedCopy.value) {
      const isSwipe = classifyPress(0, dragX, dragY) === 'swipe'
      if (isSwipe) endPress()
      return
    }
    Object.assign(liftedCopy.value, { x: dragX, y: dragY })
    if (Math.abs(horizontalMovement) > 1) liftedCopy.value.tilt = horizontalMovement > 0 ? 3 : -3
    updatePreview()
  }

  /** Updates the preview with the book at the closest slot. */
  function updatePreview() {
    const caseRect = view.caseRect()
    if (!liftedId.value || !layoutBeforeDrag.value || !caseRect) return
    isOverCase = isPointerIn(caseRect)
    if (!isOverCase) return stopTurningCases()
    turnCasesTowards(edgeZone(pointer.x, caseRect.left, caseRect.right))
    const target = layoutIndexAtPointer(caseRect)
    const isAlreadyThere = preview.value?.[target]?.id === liftedId.value
    if (!isAlreadyThere) preview.value = swapIntoSlot(layoutBeforeDrag.value, liftedId.value, target)
  }

  const isPointerIn = ({ left, top, right, bottom }: DOMRect) =>
    pointer.x >= left && pointer.x <= right && pointer.y >= top && pointer.y <= bottom

  function layoutIndexAtPointer({ left, top, width, height }: DOMRect): number {
    const [percentX, percentY] = [(pointer.x - left) / width * 100, (pointer.y - top) / height * 100]
    const slot = nearestSlot(skin.value, showDecor.value, percentX, percentY)
    return layoutIndex(skin.value, showDecor.value, caseIndex.value, slot)
  }

  async function dropBook({ pointerId, type }: PointerEvent) {
    if (!press || pointerId !== press.pointerId) return
    endPress()
    stopTurningCases()
    const [id, before] = [liftedId.value, layoutBeforeDrag.value]
    if (!id || !before) return

    ignoreClicksUntil = performance.now() + ignoreClicksMs
    const isDroppedInCase = type === 'pointerup' && isOverCase
    const after = isDroppedInCase && preview.value ? preview.value : before
    preview.value = after
    await nextTick()
    landBook(id)
    const target = after.findIndex(book => book?.id === id)
    const hasMoved = before[target]?.id !== id
    if (hasMoved) moveTo(id, target, { before, after })
  }

  /** Moves the copy of the book into its slot, and then shows the book itself again. */
  function landBook(id: Id) {
    const landingCopy = liftedCopy.value
    if (!landingCopy) return
    const slotRect = view.bookRect(id)
    const pageRect = view.pageRect()
    if (slotRect && pageRect) {
      Object.assign(landingCopy, {
        phase: 'landing',
        x: slotRect.x - pageRect.x - landingCopy.left,
        y: slotRect.y - pageRect.y - landingCopy.top,
        scale: [slotRect.width / landingCopy.w, slotRect.height / landingCopy.h],
      })
    } else {
      landingCopy.phase = 'landed'
    }
    const landingMs = prefersReducedMotion() ? 100 : 220
    runAfter(landingMs, () => {
      endDrag()
      landingCopy.phase = 'landed'
      runAfter(landedRingMs, () => { liftedCopy.value = null })
    })
  }

  function endDrag() {
    layoutBeforeDrag.value = null
    preview.value = null
    liftedId.value = null
  }

  onBeforeUnmount(() => {
    endPress()
    edgePager.set(0)
    landingTimers.forEach(clearTimeout)
  })

  return {
    startPress, preventScroll, liftedCopy, liftedId, edge,
    /** Whether a click may select a book. The click that ends a drag may not. */
    mayPick: () => !liftedId.value && performance.now() >= ignoreClicksUntil,
  }
}

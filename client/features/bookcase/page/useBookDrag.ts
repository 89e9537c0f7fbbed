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
import type { ShownCaseView } from './useShownCase'

type Layout = FlatLayout<UserBook>

/** Copy of the lifted book above the page. Its slot in the case looks empty meanwhile. */
export interface LiftedCopy {
  book: UserBook
  /** Original position within the page. */
  left: number
  top: number
  w: number
  h: number
  /** Offset while dragging, and scale for the slot in which it is dropped. */
  x: number
  y: number
  scale: [number, number]
  tilt: number
  phase: 'taken' | 'held' | 'landing' | 'landed'
}

interface BookDrag {
  caseIndex: Ref<number>
  /** Visible cases. */
  pages: Readonly<Ref<CasePage[]>>
  /** Current layout. */
  layout: Readonly<Ref<Layout>>
  /** Layout with the lifted book at its current position. */
  preview: Ref<Layout | null>
  view: ShownCaseView
  /** Whether another book is open. */
  isBusy: () => boolean
  place: (id: Id, target: number, next: Layout, before: Layout) => void
}

const liftDelay = 400
/** Milliseconds after a drop in which clicks are ignored, so that the drop doesn't open the book. */
const quietAfterDrop = 400
const ringTime = 600

/** Lets the reader drag a book after a long press, while the others make room. */
export function useBookDrag({ caseIndex, pages, layout, preview, view, isBusy, place }: BookDrag) {
  const { current, skin } = storeToRefs(useShelfStore())
  const showDecor = computed(() => current.value.showDecor)

  let press: { placed: PlacedBook, pointer: number, x: number, y: number, ended: AbortController } | null = null
  let last = { x: 0, y: 0 }
  let isInside = false
  let quietUntil = 0
  let timers: ReturnType<typeof setTimeout>[] = []

  const base = shallowRef<Layout | null>(null)
  const liftedId = ref<Id | null>(null)
  const copy = ref<LiftedCopy | null>(null)
  const edge = ref<EdgeSide>(0)

  const edgePager = createEdgePager(async side => {
    const next = caseIndex.value + side
    if (next < 0 || next >= pages.value.length) return
    caseIndex.value = next
    await nextTick()
    findPlace()
  })

  const after = (ms: number, run: () => void) => { timers.push(setTimeout(run, ms)) }

  function endPress() {
    press?.ended.abort()
    press = null
  }

  function start(placed: PlacedBook, event: PointerEvent) {
    if (liftedId.value || isBusy() || event.button !== 0) return
    endPress()
    const ended = new AbortController()
    press = { placed, pointer: event.pointerId, x: event.clientX, y: event.clientY, ended }
    last = press

    const { signal } = ended
    const timer = setTimeout(lift, liftDelay)
    signal.addEventListener('abort', () => clearTimeout(timer))
    window.addEventListener('pointermove', move, { signal })
    window.addEventListener('pointerup', drop, { signal })
    window.addEventListener('pointercancel', drop, { signal })
    // Listen on the element, which gets touch events even if the book is removed from the case meanwhile.
    event.target?.addEventListener('touchmove', preventScroll, { signal, passive: false })
  }

  /** Prevents scrolling while a book is lifted. */
  function preventScroll(event: Event) {
    if (liftedId.value && event.cancelable) event.preventDefault()
  }

  function lift() {
    if (!press) return
    const { placed: { book }, x, y } = press
    const from = view.bookRect(book.id)
    const page = view.pageRect()
    const isThere = layout.value.some(other => other?.id === book.id)
    if (!from || !page || !isThere || classifyPress(liftDelay, last.x - x, last.y - y) !== 'lift') return endPress()

    timers.forEach(clearTimeout)
    timers = []
    base.value = preview.value = layout.value
    liftedId.value = book.id
    isInside = true
    copy.value = reactive<LiftedCopy>({
      book, left: from.x - page.x, top: from.y - page.y, w: from.width, h: from.height,
      x: last.x - x, y: last.y - y, scale: [1, 1], tilt: -3, phase: 'taken',
    })
    void hapticTap()
    requestAnimationFrame(() => {
      // Force a layout, so that the animation starts from the slot.
      document.body.getBoundingClientRect()
      if (copy.value?.phase === 'taken') copy.value.phase = 'held'
    })
  }

  function move({ pointerId, clientX: x, clientY: y }: PointerEvent) {
    if (!press || pointerId !== press.pointer) return
    const stepped = x - last.x
    last = { x, y }
    const [dx, dy] = [x - press.x, y - press.y]
    if (!liftedId.value || !copy.value) {
      if (classifyPress(0, dx, dy) === 'swipe') endPress()
      return
    }
    Object.assign(copy.value, { x: dx, y: dy })
    if (Math.abs(stepped) > 1) copy.value.tilt = stepped > 0 ? 3 : -3
    findPlace()
  }

  /** Updates the preview with the book at the closest slot. */
  function findPlace() {
    const around = view.caseRect()
    if (!liftedId.value || !base.value || !around) return
    const { left, top, right, bottom, width, height } = around
    isInside = last.x >= left && last.x <= right && last.y >= top && last.y <= bottom
    edge.value = isInside ? edgeZone(last.x, left, right) : 0
    edgePager.set(edge.value)
    if (!isInside) return

    const slot = nearestSlot(
      skin.value, showDecor.value, (last.x - left) / width * 100, (last.y - top) / height * 100)
    const target = layoutIndex(skin.value, showDecor.value, caseIndex.value, slot)
    if (preview.value?.[target]?.id === liftedId.value) return
    preview.value = swapIntoSlot(base.value, liftedId.value, target)
  }

  async function drop({ pointerId, type }: PointerEvent) {
    if (!press || pointerId !== press.pointer) return
    endPress()
    edgePager.set(0)
    edge.value = 0
    const [id, before] = [liftedId.value, base.value]
    if (!id || !before) return

    quietUntil = performance.now() + quietAfterDrop
    const next = type === 'pointerup' && isInside && preview.value ? preview.value : before
    preview.value = next
    await nextTick()
    land(id)
    const target = next.findIndex(book => book?.id === id)
    if (before[target]?.id !== id) place(id, target, next, before)
  }

  function land(id: Id) {
    const landing = copy.value
    if (!landing) return
    const place = view.bookRect(id)
    const page = view.pageRect()
    if (place && page) {
      Object.assign(landing, {
        phase: 'landing',
        x: place.x - page.x - landing.left,
        y: place.y - page.y - landing.top,
        scale: [place.width / landing.w, place.height / landing.h],
      })
    } else {
      landing.phase = 'landed'
    }
    after(prefersReducedMotion() ? 100 : 220, () => {
      base.value = preview.value = liftedId.value = null
      landing.phase = 'landed'
      after(ringTime, () => { copy.value = null })
    })
  }

  onBeforeUnmount(() => {
    endPress()
    edgePager.set(0)
    timers.forEach(clearTimeout)
  })

  return {
    start, preventScroll, copy, liftedId, edge,
    /** Whether a click selects a book, and doesn't end a drag. */
    mayPick: () => !liftedId.value && performance.now() >= quietUntil,
  }
}

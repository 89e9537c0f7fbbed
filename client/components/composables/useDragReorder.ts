import { computed, onScopeDispose, ref, shallowReactive, shallowRef, watch, type Ref } from 'vue'
import { dragTargetIndex } from '@/utils/lists'

const holdTime = 220
/** Maximum movement in pixels during a long press. */
const slack = 8
const usualPitch = 70

interface Press {
  timer: ReturnType<typeof setTimeout>
  x: number
  y: number
}

export type DragReorder = ReturnType<typeof useDragReorder>

/**
 * Returns the list as it was when dragging started, until the row is released, so that updates from other devices don't
 * move rows meanwhile.
 */
export function useFrozenWhileDragging<Row>(list: () => readonly Row[], dragIndex: Readonly<Ref<number | null>>) {
  const shown = shallowRef(list())
  watch([list, dragIndex], ([now, held]) => { if (held === null) shown.value = now })
  return shown
}

/** Reorders the rows of a short list by dragging: at once by the handle, elsewhere after a long press. */
export function useDragReorder(count: () => number, onMove: (from: number, to: number) => void) {
  /** Elements of the rows, in order. */
  const rowEls = shallowReactive<(HTMLElement | null)[]>([])
  /** Index of the dragged row. */
  const dragIndex = ref<number | null>(null)
  const way = ref(0)
  /** Distance between the tops of two rows. */
  const pitch = ref(usualPitch)
  let startY = 0
  let press: Press | null = null

  /** Index at which the row would be dropped. */
  const target = computed(() => {
    if (dragIndex.value === null) return null
    return dragTargetIndex(dragIndex.value, way.value, pitch.value, count())
  })

  /** Returns the offset of a row in pixels. */
  function offset(index: number): number {
    const [from, to] = [dragIndex.value, target.value]
    if (from === null || to === null) return 0
    if (index === from) return way.value
    if (index > from && index <= to) return -pitch.value
    return index < from && index >= to ? pitch.value : 0
  }

  function lift(index: number, y: number) {
    const top = (row?: HTMLElement | null) => row?.getBoundingClientRect().top
    const rowTop = top(rowEls[index])
    const neighbourTop = top(rowEls[index + 1] ?? rowEls[index - 1])
    const distance = rowTop !== undefined && neighbourTop !== undefined && Math.abs(neighbourTop - rowTop)
    if (distance) pitch.value = distance
    way.value = 0
    startY = y
    dragIndex.value = index
  }

  /** Captures the pointer, so that its events arrive even if it leaves the row at once. */
  const hold = (event: PointerEvent, element = event.currentTarget as Element | null) =>
    element?.setPointerCapture(event.pointerId)

  function down(index: number, event: PointerEvent, element?: Element) {
    hold(event, element)
    lift(index, event.clientY)
  }

  function move(event: PointerEvent) {
    if (dragIndex.value !== null) way.value = event.clientY - startY
  }

  /** Ends dragging without a change. */
  function cancel() {
    dragIndex.value = null
    way.value = 0
  }

  function up() {
    const [from, to] = [dragIndex.value, target.value]
    cancel()
    if (from !== null && to !== null && from !== to) onMove(from, to)
  }

  function forgetPress() {
    clearTimeout(press?.timer)
    press = null
  }

  function rowDown(index: number, event: PointerEvent) {
    if (event.pointerType === 'mouse' && event.button !== 0) return
    if ((event.target as Element).closest('button, a, input, select, textarea, label, [role="switch"]')) return
    forgetPress()
    hold(event)
    const { clientX: x, clientY: y } = event
    const timer = setTimeout(() => {
      press = null
      lift(index, y)
      navigator.vibrate?.(8)
    }, holdTime)
    press = { timer, x, y }
  }

  /** A movement before the long press is over scrolls the list instead. */
  function rowMove(event: PointerEvent) {
    if (!press) return move(event)
    if (Math.hypot(event.clientX - press.x, event.clientY - press.y) > slack) forgetPress()
  }

  function rowUp() {
    forgetPress()
    up()
  }

  /** Prevents scrolling while a row is dragged. */
  function holdScroll(event: TouchEvent) {
    if (dragIndex.value !== null && event.cancelable) event.preventDefault()
  }

  onScopeDispose(forgetPress)

  return { rowEls, dragIndex, target, offset, down, move, up, cancel, rowDown, rowMove, rowUp, holdScroll }
}

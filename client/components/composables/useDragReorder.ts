import { computed, onScopeDispose, ref, shallowReactive, shallowRef, watch, type Ref } from 'vue'
import { dragTargetIndex } from '@/utils/lists'

const longPressMs = 220
/** Maximum movement in pixels during a long press. */
const maxPressMovement = 8
const defaultRowDistance = 70
const controls = 'button, a, input, select, textarea, label, [role="switch"]'

export type DragReorder = ReturnType<typeof useDragReorder>

/**
 * Returns the list as it was when dragging started, until the row is released, so that updates from other devices don't
 * move rows meanwhile.
 */
export function useFrozenWhileDragging<Row>(list: () => readonly Row[], dragIndex: Readonly<Ref<number | null>>) {
  const shownRows = shallowRef(list())
  watch([list, dragIndex], ([rows, draggedRow]) => { if (draggedRow === null) shownRows.value = rows })
  return shownRows
}

/** Reorders the rows of a short list by dragging: at once by the handle, elsewhere after a long press. */
export function useDragReorder(count: () => number, onMove: (from: number, to: number) => void) {
  /** Elements of the rows, in order. */
  const rowEls = shallowReactive<(HTMLElement | null)[]>([])
  /** Index of the dragged row. */
  const dragIndex = ref<number | null>(null)
  const dragDistance = ref(0)
  /** Distance between the tops of two rows. */
  const rowDistance = ref(defaultRowDistance)
  let startY = 0
  let longPress: { timer: ReturnType<typeof setTimeout>, x: number, y: number } | null = null

  /** Index at which the row would be dropped. */
  const target = computed(() => {
    if (dragIndex.value === null) return null
    return dragTargetIndex(dragIndex.value, dragDistance.value, rowDistance.value, count())
  })

  /** Returns the offset of a row in pixels. */
  function offset(index: number): number {
    const [from, to] = [dragIndex.value, target.value]
    if (from === null || to === null) return 0
    if (index === from) return dragDistance.value
    const movesUp = index > from && index <= to
    const movesDown = index < from && index >= to
    if (movesUp) return -rowDistance.value
    return movesDown ? rowDistance.value : 0
  }

  function startDragging(index: number, y: number) {
    rowDistance.value = measureRowDistance(index) || rowDistance.value
    dragDistance.value = 0
    startY = y
    dragIndex.value = index
  }

  function measureRowDistance(index: number): number {
    const row = rowEls[index]
    const neighbour = rowEls[index + 1] ?? rowEls[index - 1]
    if (!row || !neighbour) return 0
    return Math.abs(neighbour.getBoundingClientRect().top - row.getBoundingClientRect().top)
  }

  /** Captures the pointer, so that its events arrive even if it leaves the row at once. */
  const capturePointer = (event: PointerEvent, element = event.currentTarget as Element | null) =>
    element?.setPointerCapture(event.pointerId)

  function down(index: number, event: PointerEvent, element?: Element) {
    capturePointer(event, element)
    startDragging(index, event.clientY)
  }

  function move(event: PointerEvent) {
    if (dragIndex.value !== null) dragDistance.value = event.clientY - startY
  }

  /** Ends dragging without a change. */
  function cancel() {
    dragIndex.value = null
    dragDistance.value = 0
  }

  function up() {
    const [from, to] = [dragIndex.value, target.value]
    cancel()
    if (from !== null && to !== null && from !== to) onMove(from, to)
  }

  function cancelLongPress() {
    clearTimeout(longPress?.timer)
    longPress = null
  }

  function startLongPress(index: number, event: PointerEvent) {
    const isOtherMouseButton = event.pointerType === 'mouse' && event.button !== 0
    const isOnControl = (event.target as Element).closest(controls)
    if (isOtherMouseButton || isOnControl) return
    cancelLongPress()
    capturePointer(event)
    const { clientX: x, clientY: y } = event
    const timer = setTimeout(() => {
      longPress = null
      startDragging(index, y)
      navigator.vibrate?.(8)
    }, longPressMs)
    longPress = { timer, x, y }
  }

  /** A movement before the long press is over scrolls the list instead. */
  function rowMove(event: PointerEvent) {
    if (!longPress) return move(event)
    const movement = Math.hypot(event.clientX - longPress.x, event.clientY - longPress.y)
    if (movement > maxPressMovement) cancelLongPress()
  }

  function rowUp() {
    cancelLongPress()
    up()
  }

  /** Prevents scrolling while a row is dragged. */
  function holdScroll(event: TouchEvent) {
    if (dragIndex.value !== null && event.cancelable) event.preventDefault()
  }

  onScopeDispose(cancelLongPress)

  return {
    rowEls, dragIndex, target, offset, down, move, up, cancel, rowDown: startLongPress, rowMove, rowUp, holdScroll,
  }
}

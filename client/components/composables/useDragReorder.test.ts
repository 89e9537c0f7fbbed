// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { effectScope, nextTick, ref } from 'vue'
import { useDragReorder, useFrozenWhileDragging } from './useDragReorder'

beforeEach(() => { vi.useFakeTimers() })
afterEach(() => { vi.useRealTimers() })

/** Opens a list of four rows that are 50 pixels apart. */
function openList() {
  const moved = vi.fn()
  // The composable registers a cleanup with onScopeDispose, so it needs an active scope outside a
  // component.
  const drag = effectScope().run(() => useDragReorder(() => 4, moved))
  if (!drag) throw new Error('no scope')
  for (const index of [0, 1, 2, 3]) {
    const row = document.createElement('div')
    // The test DOM has no layout, so each row gets a fixed top. The measured distance is therefore
    // 50, not the default of 70.
    row.getBoundingClientRect = () => ({ top: index * 50 }) as DOMRect
    drag.rowEls[index] = row
  }
  // With currentTarget null, capturing the pointer is skipped. The default target is a paragraph,
  // which doesn't count as a control.
  const at = (clientY: number, target: Element = document.createElement('p')) =>
    ({ clientX: 0, clientY, target, currentTarget: null, pointerType: 'touch' }) as unknown as PointerEvent
  return { drag, moved, at, offsets: () => [0, 1, 2, 3].map(drag.offset) }
}

test.for([
  { way: 74, offsets: [0, 74, -50, 0], move: [1, 2] },
  { way: 75, offsets: [0, 75, -50, -50], move: [1, 3] },
  { way: 900, offsets: [0, 900, -50, -50], move: [1, 3] },
  { way: -900, offsets: [50, -900, 0, 0], move: [1, 0] },
  { way: -25, offsets: [0, -25, 0, 0], move: null },
])('dragging row 2 of 4 by $way pixels moves the rows that it passes', ({ way, offsets: expected, move }) => {
  const { drag, moved, at, offsets } = openList()
  drag.down(1, at(300))
  drag.move(at(300 + way))
  expect(offsets()).toEqual(expected)
  drag.up()
  expect(moved.mock.calls).toEqual(move ? [move] : [])
  expect(offsets()).toEqual([0, 0, 0, 0])
})

test('a long press lifts a row, but scrolling, releasing early or pressing a control doesn\'t', () => {
  const { drag, moved, at } = openList()
  // It must be cancelable, or holdScroll would leave it alone even during a drag.
  const scrolling = new Event('touchmove', { cancelable: true }) as TouchEvent

  drag.rowDown(0, at(10))
  vi.advanceTimersByTime(200)
  // Nine pixels exceed the limit of 8 before the 220 ms are over, so this press ends as scrolling.
  drag.rowMove(at(19))
  vi.advanceTimersByTime(500)
  drag.rowDown(0, at(10))
  drag.rowUp()
  vi.advanceTimersByTime(500)
  drag.rowDown(0, at(10, document.createElement('button')))
  vi.advanceTimersByTime(500)
  drag.holdScroll(scrolling)
  expect([drag.dragIndex.value, scrolling.defaultPrevented]).toEqual([null, false])

  drag.rowDown(0, at(10))
  // Exactly 8 pixels are still allowed. The drag counts from the start of the press at 10, so the
  // later move to 60 covers 50 pixels, which is one row.
  drag.rowMove(at(18))
  vi.advanceTimersByTime(220)
  drag.rowMove(at(60))
  drag.holdScroll(scrolling)
  expect([drag.target.value, scrolling.defaultPrevented]).toEqual([1, true])
  drag.rowUp()
  expect(moved.mock.calls).toEqual([[0, 1]])
})

test('a list that changes during a drag is updated only after the row is released', async () => {
  const { drag, at } = openList()
  const list = ref(['a', 'b'])
  const shown = effectScope().run(() => useFrozenWhileDragging(() => list.value, drag.dragIndex))
  drag.down(0, at(10))
  list.value = ['c', 'a', 'b']
  // The watcher runs asynchronously, so without this wait the old list would prove nothing.
  await nextTick()
  expect(shown?.value).toEqual(['a', 'b'])
  // Releasing the row clears dragIndex, which the watcher also follows, so the held back list
  // appears without another change.
  drag.up()
  await nextTick()
  expect(shown?.value).toEqual(['c', 'a', 'b'])
})

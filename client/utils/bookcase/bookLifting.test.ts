/*
 * Checks how a touch on a book is classified, where the edge zones lie, and when the pager turns
 * to the next case.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { classifyPress, createEdgePager, edgeZone } from './bookLifting'

afterEach(() => { vi.useRealTimers() })

// Distance is diagonal: 5 and 6 px make about 7.8, below the limit of 8. It outweighs time, so
// 2000 ms still gives a swipe.
test.for([
  [300, 5, 6, 'pending'], [300, 6, 6, 'swipe'], [450, 3, 3, 'lift'], [399, 0, 0, 'pending'], [2000, 8, 0, 'swipe'],
] as const)('classifies a touch after %i ms, moved by %i and %i px, as "%s"', ([ms, dx, dy, press]) => expect(classifyPress(ms, dx, dy)).toBe(press))

test('a book is held at an edge only if it is close to it and inside the bookcase', () => {
  expect([10, 280, 150, -5, 301].map(x => edgeZone(x, 0, 300))).toEqual([-1, 1, 0, 0, 0])
  // Both zones cover 25 here, and the left one is checked first.
  expect(edgeZone(25, 0, 50)).toBe(-1)
})

test('keeps turning to the next case while a lifted book is held at the edge', () => {
  vi.useFakeTimers()
  const start = Date.now()
  const steps: [number, number][] = []
  const pager = createEdgePager(side => {
    steps.push([side, Date.now() - start])
    if (steps.length === 5) pager.set(0)
  })
  pager.set(1)
  vi.advanceTimersByTime(1900)
  // Repeating the side keeps the running timer. Changing it starts a new 500 ms delay, hence 2400.
  pager.set(1)
  pager.set(-1)
  vi.advanceTimersByTime(5000)
  expect(steps).toEqual([[1, 500], [1, 1200], [1, 1900], [-1, 2400], [-1, 3100]])
})

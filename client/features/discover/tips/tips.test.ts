// @vitest-environment happy-dom
import { beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { effectScope } from 'vue'
import type { BestsellerTip, FriendEntry } from '@contract/records'
import { loadFallbackTexts } from '@/i18n'
import { useLongPress } from './useLongPress'
import { useTipTexts } from './useTipTexts'

beforeAll(loadFallbackTexts)
// The long-press tests move the clock themselves, so that 499 and 500 ms can be told apart.
beforeEach(() => vi.useFakeTimers())

const entry = (name: string, kind: FriendEntry['kind'], more: Partial<FriendEntry> = {}) =>
  ({ user: { displayName: name }, kind, page: null, rating: null, ...more }) as FriendEntry

// Each row has the expected text, then the friends. Rating a book implies having read it, so Ana
// and Bo share a text. In the last row the activities differ, and only the first friend is named.
test.each([
  ['', []],
  ['Ana is reading this · p. 12', [entry('Ana', 'reading', { page: 12 })]],
  ['Ana gave it 1 star', [entry('Ana', 'rated', { rating: 1 })]],
  ['Ana gave it 1.5 stars', [entry('Ana', 'rated', { rating: 1.5 })]],
  ['Ana and Bo read this', [entry('Ana', 'rated', { rating: 4 }), entry('Bo', 'read')]],
  ['Ana is reading this', [entry('Ana', 'reading'), entry('Bo', 'read')]],
])('the activity of friends is summed up as "%s"', (text, friends) => {
  expect(useTipTexts().friendActivityText(friends)).toBe(text)
})

test('the line below a bestseller says if the book is on the reader\'s TBR, or how they rated it', () => {
  const tip = { myStatus: 'read', myRating: 4.5, new: true, genre: 'crime' } as BestsellerTip
  const { bestsellerNote } = useTipTexts()
  expect(bestsellerNote(tip, 'fantasy', true)).toBe('On your TBR')
  expect(bestsellerNote(tip, 'fantasy', false)).toBe('You gave it 4.5 stars')
  // Without the status "read", the rating of 4.5 no longer counts and the next rule applies. In
  // the last call the book is still new, but a general list names its genre instead.
  expect(bestsellerNote({ ...tip, myStatus: null }, 'fantasy', false)).toBe('New in the top')
  expect(bestsellerNote({ ...tip, myStatus: null }, null, false)).toBe('Crime')
})

// Moving by 6 and 8 pixels is a distance of exactly 10, which is still allowed; 11 cancels the
// press.
test.each([
  ['held still for long enough', [], 500, 1],
  ['released too early', [], 499, 0],
  ['moved by only 10 pixels', [[6, 8]], 500, 1],
  ['moved further, as when scrolling', [[0, 11]], 500, 0],
])('only a long press without much movement opens the sheet: the finger is %s', (_, moves, time, times) => {
  const press = vi.fn()
  // The scope owns the timer of the composable, so that stopping it cleans up outside a component.
  const scope = effectScope()
  const on = scope.run(() => useLongPress(press)) as ReturnType<typeof useLongPress>
  on.pointerdown({ button: 0, clientX: 0, clientY: 0 } as PointerEvent)
  for (const [clientX, clientY] of moves) on.pointermove({ clientX, clientY } as PointerEvent)
  vi.advanceTimersByTime(time)
  on.pointerup()
  // If releasing at 499 ms didn't stop the timer, it would fire during this extra second.
  vi.advanceTimersByTime(1000)
  expect(press).toHaveBeenCalledTimes(times)

  // The click that ends a long press is ignored, but not the next click.
  const clicks = [1, 2].map(() => new MouseEvent('click', { cancelable: true }))
  clicks.forEach(on.clickCapture)
  expect(clicks.map(click => click.defaultPrevented)).toEqual([times > 0, false])
  scope.stop()
})

test('lifting the finger doesn\'t close a sheet that has opened under it', () => {
  const scope = effectScope()
  const on = scope.run(() => useLongPress(() => {})) as ReturnType<typeof useLongPress>
  const closes = vi.fn()
  document.body.addEventListener('click', closes)
  on.pointerdown({ button: 0, clientX: 0, clientY: 0 } as PointerEvent)
  vi.advanceTimersByTime(500)
  // This click doesn't pass through clickCapture, so the capturing listener on the window has to
  // stop it before it reaches the body.
  document.body.click()
  expect(closes).not.toHaveBeenCalled()
  // The first click has used up the guard, so this one gets through.
  document.body.click()
  expect(closes).toHaveBeenCalledOnce()
  scope.stop()
})

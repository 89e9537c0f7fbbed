// @vitest-environment happy-dom
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, test, vi } from 'vitest'
import { effectScope, ref } from 'vue'
import { useStory } from './useStory'

// A new store for each test keeps settings from leaking into the next one.
beforeEach(() => { setActivePinia(createPinia()) })

/**
 * Starts a story with `count` slides. The keys are in a ref, so a test can add or remove slides
 * while the story runs.
 */
function storyOf(count: number, start = 0) {
  const close = vi.fn()
  const slides = ref(Array.from({ length: count }, (_, index) => `slide ${index}`))
  const story = effectScope().run(() => useStory({ slideKeys: () => slides.value, start, close }))
  if (!story) throw new Error('There is no story.')
  return { ...story, slides, close }
}

/**
 * The pointer id is the same in all these events, since moves and releases of another pointer are
 * ignored.
 */
const at = (clientX: number, clientY = 0) => ({ pointerId: 1, clientX, clientY }) as PointerEvent

test('arrow keys and taps change the slide, but not beyond the first and last one', () => {
  // The start index 98 is beyond the three slides, so the last one is shown.
  const { position, tap, close } = storyOf(3, 98)
  expect(position.value).toBe(2)
  // The right arrow does nothing on the last slide, and the left one goes back to index 1.
  for (const key of ['ArrowRight', 'ArrowLeft']) window.dispatchEvent(new KeyboardEvent('keydown', { key }))
  expect(position.value).toBe(1)
  for (let taps = 0; taps < 3; taps++) tap(-1)
  expect(position.value).toBe(0)
  window.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape' }))
  expect(close).toHaveBeenCalledOnce()
})

test('the current slide stays visible when a new slide is added before it', () => {
  const { position, slides, tap } = storyOf(3)
  tap(1)
  // The reader is on `slide 1`, which moves from index 1 to 2. The story follows the key, not the
  // index.
  slides.value.splice(1, 0, 'badges')
  expect(position.value).toBe(2)
  // The current slide is gone now, so the last index is limited to the slides that are left.
  slides.value = ['slide 0']
  expect(position.value).toBe(0)
})

// Each case lists the positions of press, move and release. Moving 60 pixels is enough to leave
// the slide, 45 isn't, and 60 across with 90 down doesn't count as a swipe. In the last case the
// release at 0 is ignored, and the 20 pixels from the last move are too few.
test.for([
  ['a swipe to the left opens the next slide', [at(200), at(140, 8), at(140, 8)], 1],
  ['a short swipe returns to the same slide', [at(200), at(155), at(155)], 0],
  ['a vertical swipe scrolls', [at(200), at(140, 90), at(140, 90)], 0],
  ['a cancelled touch counts up to its last movement', [at(200), at(180), at(0)], 0],
] as const)('touches move through the slides: %s', ([, [down, move, up], expected]) => {
  const { position, gestures, tap } = storyOf(3)
  gestures.pointerdown(down)
  gestures.pointermove(move)
  window.dispatchEvent(new PointerEvent('pointerup', up))
  expect(position.value).toBe(expected)

  // The click that ends a swipe is ignored, but not the next click.
  const swiped = Math.abs(move.clientX - down.clientX) > Math.abs(move.clientY)
  // The short swipe also swallows this click, even though it didn't change the slide.
  tap(1)
  expect(position.value).toBe(expected + (swiped ? 0 : 1))
  // A new press clears the memory of the swipe, so the tap after it counts in each case.
  gestures.pointerdown(at(100))
  tap(1)
  expect(position.value).toBe(expected + (swiped ? 1 : 2))
})

// @vitest-environment happy-dom
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { effectScope, nextTick } from 'vue'
import type { UserBook } from '@contract/records'
import { useShelfStore } from '@/stores/bookcase'
import { fakeServer } from '@/testing/fakeServer'
import { rotationTo } from './spin'
import { useReadingWheel } from './useReadingWheel'

/**
 * Composables run inside this scope, so that stopping it after a test also ends their watchers and
 * computeds.
 */
let scope = effectScope()
beforeEach(() => {
  scope = effectScope()
  setActivePinia(createPinia())
  localStorage.clear()
})
afterEach(() => {
  scope.stop()
  vi.useRealTimers()
})

/**
 * Only these fields are filled in, which is why the cast is needed. The title doubles as the id.
 */
const books = (...titles: string[]) =>
  titles.map(title => ({ id: title, status: 'tbr', genres: [], tags: [], book: { title, authors: [] } })) as unknown as UserBook[]

async function loadPile(...titles: string[]) {
  fakeServer({ 'GET /shelf/books?tab=tbr': { items: books(...titles), counts: {} } })
  await useShelfStore().loadTab('tbr')
}

/**
 * The TBR is in the store before the wheel is created, so the wheel starts with books.
 */
async function openWheel(...titles: string[]) {
  await loadPile(...titles)
  return scope.run(() => useReadingWheel()) as ReturnType<typeof useReadingWheel>
}

test.each([1, 2, 60, 500, 5000])('with %i books, the wheel never stops on the edge of a slice', count => {
  let rotation = 0
  // The rotation carries over from spin to spin, so later rounds start from an angle other than
  // zero.
  for (const index of [0, count >> 1, count - 1, 0]) {
    for (const chance of [0, 0.5, 0.9999]) {
      const next = rotationTo(index, count, rotation, chance)
      // Each spin adds at least five full turns (1800 degrees) and less than six (2160).
      expect(next - rotation).toBeGreaterThanOrEqual(1800)
      expect(next - rotation).toBeLessThan(2160)
      rotation = next
      // Converts the angle back to a position in slices. With 4 books and a rotation of 1845, 45
      // degrees remain, so 315 / 90 = 3.5 is under the pin: the middle of slice 3.
      const underPin = (360 - rotation % 360) % 360 / (360 / count)
      // The pin may be about 0.3 of a slice from the middle, which leaves about 0.2 to the edge.
      // The extra 0.001 absorbs rounding.
      expect(Math.abs(underPin - index - 0.5)).toBeLessThan(0.301)
    }
  }
})

test('a change of the TBR during a spin doesn\'t change the chosen book', async () => {
  const wheel = await openWheel('a', 'b', 'c')
  // Fixes the random number at 1, which picks the second of the three books, 'b'.
  vi.spyOn(crypto, 'getRandomValues').mockImplementation(values => { (values as Uint32Array).fill(1); return values })
  wheel.spin()
  await loadPile('new', 'a', 'b', 'c')
  expect(wheel.wheelBooks.value.map(({ id }) => id)).toEqual(['a', 'b', 'c'])
  wheel.finishSpin()
  expect(wheel.chosen.value?.userBook.id).toBe('b')
  wheel.closeChosenBook()
  // The wheel keeps its old list until the chosen book is closed, and only then takes over the
  // fourth book.
  expect(wheel.wheelBooks.value).toHaveLength(4)
})

test('a spin or shuffle ends even if the browser doesn\'t report the end of its animation', async () => {
  vi.useFakeTimers()
  const wheel = await openWheel('a')
  wheel.spin()
  // No animation event is fired here, so only a timer can end the spin.
  vi.advanceTimersByTime(10_000)
  expect([wheel.phase.value, wheel.chosen.value?.userBook.id]).toEqual(['idle', 'a'])
  wheel.closeChosenBook()
  wheel.mode.value = 'tarot'
  // Lets Vue process the change of mode before a card is drawn.
  await nextTick()
  wheel.drawNextCard()
  vi.advanceTimersByTime(10_000)
  expect(wheel.phase.value).toBe('card')
})

test('the wheel shows a loading error only if the TBR was never loaded', async () => {
  const { call, rules } = fakeServer()
  const wheel = scope.run(() => useReadingWheel()) as ReturnType<typeof useReadingWheel>
  const fail = async () => {
    // Not awaited yet, because both requests must be open before the test can refuse them.
    const loading = wheel.load()
    call('GET /shelf/books?tab=read').refuse('unknown', 500)
    call('GET /shelf/books?tab=tbr').refuse('unknown', 500)
    await loading
    return [wheel.loading.value, wheel.failed.value]
  }
  expect(await fail()).toEqual([false, true])
  rules['GET /shelf/books?tab=tbr'] = { items: books('a'), counts: {} }
  await useShelfStore().loadTab('tbr')
  // Without the rule, the next TBR request stays open until the test refuses it. The loaded tab
  // remains in the store.
  delete rules['GET /shelf/books?tab=tbr']
  expect(await fail()).toEqual([false, false])
})

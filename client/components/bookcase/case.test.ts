// @vitest-environment happy-dom
import { enableAutoUnmount, mount } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, expect, test, vi } from 'vitest'
import { effectScope, h, nextTick, ref, shallowRef } from 'vue'
import type { Rgb } from '@contract/colours'
import type { ShelfEntry, UserBook } from '@contract/records'
import type { CasePage } from '@/utils/bookcase/bookcaseCases'
import CasePager from './CasePager.vue'
import { wallColours } from './sampleCaseColors'
import { useSharedCase, type SharedCaseSource } from './visit/useSharedCase'

// Also removes the pagers from the document, to which `openPager` attaches them.
enableAutoUnmount(afterEach)

/**
 * Has only the fields that these tests need, hence the cast. `fields` comes last and overrides the
 * defaults.
 */
const book = (id: string, fields: Partial<UserBook> = {}) => ({
  id, status: 'read', finishedOn: '2026-03-01', createdAt: '2026-03-01T12:00:00Z', updatedAt: '2026-03-01T12:00:00Z',
  coverColor: null, book: { title: id, authors: [], coverUrl: null, coverTint: null }, ...fields,
}) as unknown as UserBook

test('the wall colour of a shelf is the median of its samples', () => {
  const [lamp, oak, wall, leaf]: Rgb[] = [[255, 240, 200], [120, 80, 40], [90, 60.4, 30], [20, 60, 10]]
  // Two of the five samples are the wall. The red values in order are 20, 90, 90, 120 and 255, so
  // the middle one is 90, or 5a. The lamp and the leaf at the ends have no influence, as they
  // would on an average. Green is 60.4 and is rounded to 60, or 3c.
  const shelf = [lamp, wall, oak, wall, leaf] as Rgb[]
  expect(wallColours([...shelf, ...shelf, ...shelf])).toEqual(Array(15).fill('#5a3c1e'))
  // Samples that are all the same near-black give an error instead of a colour.
  expect(() => wallColours(Array<Rgb>(15).fill([7, 7, 7]))).toThrow('unreadable')
})

/**
 * Opens a pager with three cases of one book each, 300 wide. The index may lie beyond the last
 * case.
 */
function openPager(index: number) {
  setActivePinia(createPinia())
  vi.stubGlobal('fetch', () => Promise.reject(new Error('No picture')))
  const pages: CasePage[] = ['a', 'b', 'c'].map((id, place) => ({
    index: place, books: [{ book: book(id), slot: 0 }], shelves: [[book(id)], [], []],
  }))
  // Plays the part of the parent: the pager's updates land in this ref and return as its prop.
  // Without that, `modelValue` would never change.
  const caseIndex = ref(index)
  const pager = mount(() => h(CasePager, {
    pages, plates: [], skin: 'basis', display: 'spines', decor: true, width: 300, modelValue: caseIndex.value,
    'onUpdate:modelValue': value => { caseIndex.value = value },
  }), { attachTo: document.body }).getComponent(CasePager)
  const track = pager.get('.track').element as HTMLElement
  // Capture is replaced, since these events belong to no real pointer.
  track.setPointerCapture = () => {}
  const send = (type: string, clientX: number, clientY: number, timeStamp: number, buttons = 1) => {
    const event = new PointerEvent(type, { pointerId: 1, isPrimary: true, buttons, clientX, clientY, bubbles: true })
    // The speed of a swipe depends on these times, so they are set by hand instead of following
    // the real clock.
    Object.defineProperty(event, 'timeStamp', { value: timeStamp })
    // Events start at the pager itself, since fingers may touch a book or a button at the side.
    pager.element.dispatchEvent(event)
  }
  /** Swipes along a line in ten equal steps, and releases the finger after a rest. */
  const swipe = (dx: number, dy: number, duration: number, rest = 0) => {
    send('pointerdown', 150, 150, 0)
    for (let i = 1; i <= 10; i++) send('pointermove', 150 + dx * i / 10, 150 + dy * i / 10, duration * i / 10)
    send('pointerup', 150 + dx, 150 + dy, duration + rest)
  }
  return { pager, send, swipe }
}

// With a width of 300, a fifth is 60, which is just enough to turn. A shorter swipe needs speed:
// 30 in 60 ms is 0.5 per ms and turns back, 45 in 900 ms is only 0.05 and doesn't. Speed alone
// isn't enough either, as 20 in 20 ms shows.
test.for([
  ['a fifth of the width', 1, [-60, 0, 900], 2],
  ['short and slow', 1, [-45, 0, 900], 1],
  ['short but fast', 1, [30, 0, 60], 0],
  ['fast but tiny', 1, [-20, 0, 20], 1],
  ['short, with a rest before the release', 1, [30, 0, 60, 500], 1],
  ['beyond the last case', 2, [-170, 0, 900], 2],
  ['mostly down, which scrolls the page', 1, [-60, 90, 300], 1],
] as const)('only a long or fast horizontal swipe turns to another case: %s', async ([, start, [dx, dy, duration, rest], end]) => {
  const { pager, swipe } = openPager(start)
  swipe(dx, dy, duration, rest)
  await nextTick()
  expect(pager.props('modelValue')).toBe(end)
})

test('opens the last case if the one that was open before no longer exists', async () => {
  const { pager } = openPager(7)
  await nextTick()
  expect(pager.props('modelValue')).toBe(2)
})

test('releasing the mouse outside the bookcase ends the swipe', async () => {
  const { pager, send, swipe } = openPager(1)
  send('pointerdown', 150, 4, 0)
  send('pointermove', 150, 0, 10)
  // No button is pressed any more in this move, which means that it was released where the pager
  // couldn't see it. By the last event the pointer is 140 to the left, more than enough to turn if
  // the swipe were still going on.
  send('pointermove', 20, 100, 500, 0)
  send('pointermove', 10, 100, 510, 0)
  send('pointerup', 10, 100, 520)
  expect(pager.props('modelValue')).toBe(1)
  // A new swipe works, so nothing of the ended one is left over.
  swipe(-60, 0, 900)
  await nextTick()
  expect(pager.props('modelValue')).toBe(2)
})

test('the click at the end of a swipe doesn\'t open a book, but the next one does', async () => {
  const { pager, swipe } = openPager(1)
  // Only the open case has `aria-hidden="false"`, so this is its book.
  const shown = pager.get('[aria-hidden="false"] .book').element
  const click = () => shown.dispatchEvent(new MouseEvent('click', { bubbles: true, detail: 1 }))
  // Too short to turn the case, but still a swipe, so the click that follows it must be swallowed.
  swipe(-20, 0, 900)
  click()
  expect(pager.emitted('pick')).toBeUndefined()
  click()
  expect(pager.emitted('pick')).toHaveLength(1)
  await pager.get('.pager').trigger('keydown', { key: 'ArrowRight' })
  expect(pager.props('modelValue')).toBe(2)
})

test('a shared bookcase keeps the selected shelf after a refetch, unless the shelf no longer exists', async () => {
  const shelf = (key: string, id?: string) => ({ key, id, name: id ?? null, count: 0 }) as ShelfEntry
  const books = Array.from({ length: 30 }, (_, i) => book(`${i}`, { status: i < 28 ? 'read' : 'reading' }))
  const source = shallowRef<SharedCaseSource | null>(null)
  const { tab, caseIndex, skin, pages, plates } = useSharedCase(source)
  // Without a source there is no shelf, but still one case with three empty plates.
  expect([tab.value, skin.value, pages.value.length, plates.value]).toEqual(['', 'basis', 1, [[null, null, null]]])

  // `bookShelves` goes by the position in `books`, so its second entry puts the book with id 1 on
  // the shelf `own`.
  const shared = { skin: 'roman', shelves: [shelf('read'), shelf('custom', 'own')], books, bookShelves: [[], ['own']] }
  source.value = shared
  await nextTick()
  // The first shelf is selected. Its 28 read books fill cases of 12, 12 and 4, and the two books
  // being read are left out.
  expect([tab.value, pages.value.map(page => page.books.length)]).toEqual(['read', [12, 12, 4]])

  tab.value = 'own'
  await nextTick()
  expect(pages.value.map(page => page.books.map(placed => placed.book.id))).toEqual([['1']])
  // The index is kept as it is after the refetch, although this shelf fills only one case. The
  // unknown skin falls back to `basis`.
  caseIndex.value = 2
  source.value = { ...shared, skin: 'nothing we know' }
  await nextTick()
  expect([tab.value, caseIndex.value, skin.value]).toEqual(['own', 2, 'basis'])
  // The selected shelf is gone, so the first remaining one opens at its first case.
  source.value = { ...shared, shelves: [shelf('tbr')] }
  await nextTick()
  await nextTick()
  expect([tab.value, caseIndex.value]).toEqual(['tbr', 0])
})

test('reopens a shared bookcase where the reader has left it, unless that shelf is no longer shared', async () => {
  const source = { skin: 'roman', shelves: ['read', 'tbr'].map(key => ({ key }) as ShelfEntry), books: [], bookShelves: [] }
  const visit = async (ownerId: string, leaveAt?: [string, number], shared: SharedCaseSource = source) => {
    // Each visit runs in its own scope, which is stopped at the end like a page that is left.
    // Whatever the next visit finds must therefore be kept outside the scope.
    const page = effectScope()
    const { tab, caseIndex } = page.run(() => useSharedCase(shared, ownerId)) ?? expect.fail()
    await nextTick()
    const opened = [tab.value, caseIndex.value]
    if (leaveAt) {
      tab.value = leaveAt[0]
      // The tab comes first and gets a tick, so that a reset of the index after the change of
      // shelf can't overwrite the value set next.
      await nextTick()
      caseIndex.value = leaveAt[1]
    }
    page.stop()
    return opened
  }
  await visit('ada', ['tbr', 3])
  // The place is kept for each owner, so the visit to `bo` starts at the beginning and doesn't
  // disturb the place at `ada`.
  expect([await visit('bo'), await visit('ada')]).toEqual([['read', 0], ['tbr', 3]])
  // Only `read` is still shared, so the remembered shelf is dropped together with its index 3.
  expect(await visit('ada', undefined, { ...source, shelves: source.shelves.slice(0, 1) })).toEqual(['read', 0])
})

// @vitest-environment happy-dom
import { enableAutoUnmount, mount } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { h, nextTick, ref, type Plugin } from 'vue'
import { createMemoryHistory, createRouter } from 'vue-router'
import type { CurrentUser } from '@contract/records'
import { useAuthStore } from '@/stores/auth'
import { useUiStore } from '@/stores/ui'
import TopBar from '../layout/TopBar.vue'
import { useImageWithFallback } from './useImageWithFallback'
import { useMotion } from './useMotion'
import { usePageHead } from './usePageHead'
import { useSeason } from './useSeason'
import { useVirtualList } from './useVirtualList'

enableAutoUnmount(afterEach)
beforeEach(() => {
  localStorage.clear()
  setActivePinia(createPinia())
})
afterEach(() => { vi.useRealTimers() })

/** Calls a composable in a mounted component, and returns its result. */
function using<Result>(composable: () => Result, plugins: Plugin[] = []) {
  let result: Result | undefined
  const wrapper = mount({
    setup() { result = composable() },
    render: () => h('div', { ref: 'scroller' }),
  }, { global: { plugins } })
  return { result: result as Result, element: wrapper.element as HTMLElement }
}

test('a long list renders only its visible rows, also after it gets shorter', async () => {
  vi.useFakeTimers()
  const count = ref(100)
  const { result: { range, virtual, onScroll }, element } = using(() => useVirtualList(count, 72))
  const scrollTo = (offset: number) => {
    element.scrollTop = offset
    onScroll()
    vi.advanceTimersByTime(20)
    return range.value
  }
  expect([virtual.value, range.value]).toEqual([false, { start: 0, end: 100, before: 0, after: 0 }])
  count.value = 101
  expect([virtual.value, range.value]).toEqual([true, { start: 0, end: 18, before: 0, after: 5976 }])
  count.value = 500
  expect(scrollTo(1000)).toEqual({ start: 7, end: 31, before: 504, after: 33768 })
  expect(scrollTo(35200)).toEqual({ start: 482, end: 500, before: 34704, after: 0 })
  count.value = 120
  expect(range.value).toMatchObject({ end: 120, after: 0 })
  expect(range.value.start).toBeLessThan(110)
})

test('a long list renders its visible rows if the page scrolls instead of the list', () => {
  vi.useFakeTimers()
  const { result: { range }, element } = using(() => useVirtualList(500, 50))
  vi.spyOn(element, 'getBoundingClientRect').mockReturnValue(new DOMRect(0, -5000, 300, 25_000))
  document.body.append(element)
  document.body.dispatchEvent(new Event('scroll'))
  vi.advanceTimersByTime(20)
  expect(range.value.start).toBe(94)
  element.remove()
})

test('a long list in a sheet starts at the top each time the sheet opens', async () => {
  const open = ref(true)
  let list: ReturnType<typeof useVirtualList> | undefined
  const wrapper = mount({
    setup() { list = useVirtualList(500, 50) },
    render: () => open.value ? h('div', { ref: 'scroller' }) : h('p'),
  })
  vi.useFakeTimers()
  wrapper.element.scrollTop = 5000
  list?.onScroll()
  vi.advanceTimersByTime(20)
  expect(list?.range.value.start).toBe(94)

  for (const state of [false, true]) {
    open.value = state
    await nextTick()
  }
  expect(list?.range.value.start).toBe(0)
})

test('animations are on unless the reader or the device disables them', async () => {
  const auth = useAuthStore()
  const { result: moves } = using(useMotion)
  expect(moves.value).toBe(true)
  auth.me = { settings: { motion: false } } as CurrentUser
  expect(moves.value).toBe(false)

  auth.me = null
  vi.stubGlobal('matchMedia', () => Object.assign(new EventTarget(), { matches: true }))
  const { result: still } = using(useMotion)
  await nextTick()
  expect(still.value).toBe(false)
})

test.for([['summer', 'summer'], ['Summer', 'winter'], ['fall', 'winter'], ['', 'winter']])(
  'in January, ?season=%s in the address selects the season %s', async ([asked, season]) => {
    vi.useFakeTimers({ now: new Date(2026, 0, 15), toFake: ['Date'] })
    const router = createRouter({ history: createMemoryHistory(), routes: [{ path: '/', component: {} }] })
    await router.push({ path: '/', query: { season: asked } })
    expect(using(useSeason, [router]).result.value).toBe(season)
  })

test('a picture that failed offline is replaced by its fallback until the connection returns', async () => {
  const ui = useUiStore()
  const season = ref('autumn')
  const { result: { src, showFallback } } = using(() => useImageWithFallback(() => season.value, () => `plain ${season.value}`))
  ui.online = false
  await nextTick()
  season.value = 'winter'
  expect(src.value).toBe('winter')
  showFallback()
  expect(src.value).toBe('plain winter')
  season.value = 'spring'
  expect(src.value).toBe('spring')
  showFallback()
  ui.online = true
  await nextTick()
  expect(src.value).toBe('spring')
})

test('the newest page sets the title of the browser tab', async () => {
  const bar = (title: string) => h(TopBar, { title, noBack: true })
  const settings = mount({ render: () => bar('Settings') })
  const name = ref<string>()
  const book = mount({
    setup() { usePageHead({ title: name, meta: [{ name: 'robots', content: 'noindex' }] }) },
    render: () => bar('Book'),
  })
  expect(document.title).toBe('Ruvo')
  name.value = 'Dune'
  await nextTick()
  expect([document.title, document.querySelector('meta')?.content]).toEqual(['Dune · Ruvo', 'noindex'])

  book.unmount()
  expect([document.title, document.querySelector('meta')]).toEqual(['Settings · Ruvo', null])
  settings.unmount()
  expect(document.title).toBe('Ruvo')
})

// @vitest-environment happy-dom
import { flushPromises, enableAutoUnmount, mount } from '@vue/test-utils'
import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { loadFallbackTexts } from '@/i18n'
import Stamp from './Stamp.vue'
import StampDefs from './StampDefs.vue'
import { stampRasterCache } from './stampRaster'

/**
 * Vitest moves `vi.mock` above the imports, so the state that it uses must be hoisted, too. The
 * mock reads the field at each call, which lets a test switch platforms midway.
 */
const phone = vi.hoisted(() => ({ isNative: true }))
vi.mock('@/core/platform', () => ({ isNative: () => phone.isNative }))

/** Pictures that are being decoded. */
let decoding: { done: () => void, fail: () => void }[]

// Stamps are attached to the document body and would otherwise pile up from test to test.
enableAutoUnmount(afterEach)
beforeAll(loadFallbackTexts)
beforeEach(() => {
  phone.isNative = true
  // The cache outlives a single test, and a picture left in it would spare the next test its
  // decoding.
  stampRasterCache.clear()
  decoding = []
  // Decoding ends only when a test calls `done` or `fail`. Entries are in the order of the calls,
  // so tests can also finish them out of order.
  HTMLImageElement.prototype.decode = () => new Promise((resolve, reject) => {
    decoding.push({ done: resolve, fail: () => reject(new Error('Broken')) })
  })
  let drawn = 0
  vi.spyOn(HTMLCanvasElement.prototype, 'getContext').mockReturnValue({ drawImage: () => {} } as never)
  // Numbers the pictures in the order in which they are drawn, starting from 1 in each test.
  vi.spyOn(HTMLCanvasElement.prototype, 'toDataURL').mockImplementation(() => `data:image/png,${++drawn}`)
  mount(StampDefs, { attachTo: document.body })
})

const stamp = (props: object) => mount(Stamp, { props: { kind: 'winter', ...props }, attachTo: document.body })
const picture = ({ element }: ReturnType<typeof stamp>) => element.getAttribute('src')

test('phones draw each stamp design once, and then reuse the picture', async () => {
  const first = stamp({ seed: 5 })
  await flushPromises()
  expect(picture(first)).toBeNull()
  decoding[0]?.done()
  await flushPromises()
  expect(picture(first)).toBe('data:image/png,1')
  expect([...stampRasterCache.keys()]).toEqual(['winter:1:44:0.92'])

  // Neither the new rotation nor a second stamp starts another decoding. Seeds 5 and 1 lead to the
  // same design.
  await first.setProps({ rotate: 12 })
  expect(picture(stamp({ seed: 1 }))).toBe('data:image/png,1')
  expect(decoding).toHaveLength(1)
})

test('a stamp that changes while its picture is drawn doesn\'t show the old picture', async () => {
  const changed = stamp({})
  await flushPromises()
  await changed.setProps({ kind: 'summer' })
  await flushPromises()
  // The newer picture finishes first and the outdated one last, which must not replace it. Both
  // still end up in the cache, hence the size of 2.
  decoding[1]?.done()
  await flushPromises()
  decoding[0]?.done()
  await flushPromises()
  expect(picture(changed)).toBe(stampRasterCache.get('summer:0:44:0.92'))
  expect(stampRasterCache.size).toBe(2)
})

test('a stamp stays an SVG if its picture fails, and the next design is tried again', async () => {
  const broken = stamp({})
  await flushPromises()
  decoding[0]?.fail()
  await flushPromises()
  expect(broken.element.tagName).toBe('svg')
  // Another opacity makes another design, which gets its own attempt. Its picture has number 1,
  // since the failed one was never drawn.
  await broken.setProps({ opacity: 0.8 })
  await flushPromises()
  decoding[1]?.done()
  await flushPromises()
  expect(picture(broken)).toBe('data:image/png,1')
})

test('the website shows all stamps as SVGs, and the phone app only the large ones', async () => {
  // Mounted while the platform is still a phone, unlike the plain stamp below. The empty list
  // therefore covers both cases.
  const large = stamp({ large: true, name: 'Deep & dark' })
  phone.isNative = false
  stamp({})
  await flushPromises()
  expect(decoding).toEqual([])
  expect(large.attributes('aria-label')).toBe('Deep & dark stamp')
  expect(large.text()).toBe('READDEEP & DARK')
})

// @vitest-environment happy-dom
import { enableAutoUnmount, mount } from '@vue/test-utils'
import { createPinia } from 'pinia'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { nextTick } from 'vue'
import { writeStoredText } from '@/utils/browser/storage'
import { seasonParticles } from './particles'
import SeasonFx from './SeasonFx.vue'

/**
 * Set by the constructor of the stub below, so a test can call it only after mounting a component
 * that creates an observer. A later observer replaces it.
 */
let scroll: (isIntersecting: boolean) => void

enableAutoUnmount(afterEach)
beforeEach(() => {
  // The last test stores a setting, which would otherwise still be there for a test that runs
  // after it.
  localStorage.clear()
  // The stub reports nothing by itself. Until a test calls `scroll`, the component has to work
  // without any entry.
  vi.stubGlobal('IntersectionObserver', class {
    constructor(told: (entries: object[]) => void) { scroll = isIntersecting => told([{ isIntersecting, time: 0 }]) }
    observe() {}
    disconnect() {}
  })
})

test('a season always has the same particles', () => {
  const [first] = seasonParticles('winter', 'full')
  // Rounds numbers to one decimal, so that the expected values stay readable. The kind is text and
  // passes unchanged.
  const rounded = Object.entries(first ?? {}).map(([name, value]) =>
    [name, typeof value === 'number' ? Number(value.toFixed(1)) : value])
  expect(Object.fromEntries(rounded))
    .toEqual({ kind: 'dot', left: 25, size: 4, fall: 9.6, delay: -5.9, inner: 11.1, innerDelay: -1.7 })
})

// The kinds depend on the index alone. In winter, indexes 0 and 3 are divisible by 3 and give
// dots, and in spring, index 3 is the first blossom.
test.each([
  ['winter', 'tile', 12, 'dot flake flake dot'],
  ['spring', 'full', 10, 'petal petal petal blossom'],
  ['summer', 'tile', 5, 'star glow glow star'],
  ['autumn', 'tile', 6, 'maple oval maple oval'],
] as const)('the season %s with the density %s has %i particles, beginning with %s', (season, density, count, kinds) => {
  const particles = seasonParticles(season, density)
  expect(particles).toHaveLength(count)
  expect(particles.slice(0, 4).map(({ kind }) => kind).join(' ')).toBe(kinds)
})

const layer = () => mount(SeasonFx, { props: { season: 'winter' }, global: { plugins: [createPinia()] } })

test('the particles of a season pause while they are scrolled out of view', async () => {
  const wrapper = layer()
  await nextTick()
  expect(wrapper.classes()).not.toContain('paused')
  scroll(false)
  await nextTick()
  expect(wrapper.classes()).toContain('paused')
  scroll(true)
  await nextTick()
  expect(wrapper.classes()).not.toContain('paused')
})

test('the season has no particles for readers who have disabled animations', () => {
  // Stored before mounting, so that the component finds the setting when it starts. Each mount
  // also gets its own Pinia, so no state is left from earlier tests.
  writeStoredText('ruvo.motion', '0')
  expect(layer().find('[data-testid=season-fx]').exists()).toBe(false)
})

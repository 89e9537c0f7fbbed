// @vitest-environment happy-dom
import { enableAutoUnmount, mount, RouterLinkStub } from '@vue/test-utils'
import { afterEach, beforeAll, expect, test, vi } from 'vitest'
import type { EarnedBadge } from '@contract/records'
import { loadFallbackTexts } from '@/i18n'
import { fakeServer } from '@/testing/fakeServer'
import Badge from './Badge.vue'
import BadgeNews from './BadgeNews.vue'
import { progressArc } from './badgeShapes'

enableAutoUnmount(afterEach)
beforeAll(loadFallbackTexts)
// Runs after a failed test too, so fake timers can't leak into the next one.
afterEach(() => { vi.useRealTimers() })

// With radius 25, a quarter ends at x = 25, and its -0.00 is a rounding remainder of the cosine.
// Half still uses the small arc, since the flag turns 1 only above 0.5. A full share is cut to
// 0.999, so it ends at x = -0.16, just short of the top.
test.each([
  [0.25, 'M0 -25A25 25 0 0 1 25.00 -0.00'],
  [0.5, 'M0 -25A25 25 0 0 1 0.00 25.00'],
  [0.75, 'M0 -25A25 25 0 1 1 -25.00 0.00'],
  [1, 'M0 -25A25 25 0 1 1 -0.16 -25.00'],
])('the progress ring draws %s as the arc %s', (share, path) => {
  expect(progressArc(25, share)).toBe(path)
})

// The arc shows progress to a next level, so the highest level has none. At size 40, a single ring
// replaces the rings per level, with the level as a number if there are several. Before the first
// level, that ring is missing too.
test.each([
  [{ levels: 3, level: 1, progress: 0.5 }, { rings: 3, reached: 1, arc: true, text: '' }],
  [{ levels: 3, level: 3, progress: 0.5 }, { rings: 3, reached: 3, arc: false, text: '' }],
  [{ levels: 3 }, { rings: 3, reached: 0, arc: false, text: '' }],
  [{ levels: 3, level: 2, size: 40, progress: 0.5 }, { rings: 1, reached: 1, arc: false, text: '2' }],
  [{ level: 1, size: 40 }, { rings: 1, reached: 1, arc: false, text: '' }],
  [{ levels: 3, size: 40 }, { rings: 0, reached: 0, arc: false, text: '' }],
])('a badge with the props %o shows %o', (props, drawn) => {
  const badge = mount(Badge, { props: { icon: 'book', ...props } })
  expect({
    rings: badge.findAll('.ring').length,
    reached: badge.findAll('.reached').length,
    arc: badge.find('.progress').exists(),
    text: badge.text(),
  }).toEqual(drawn)
})

const earned = (key: string, family: string, level: number, more: Partial<EarnedBadge> = {}): EarnedBadge =>
  ({ key, family, level, levels: 3, target: 1, icon: 'book', ...more })
/**
 * Shares its family with the next badge, so that together they count as one piece of news, told by
 * the higher level.
 */
const days30 = earned('streak_30', 'streak', 2, { target: 30 })
const days7 = earned('streak_7', 'streak', 1, { target: 7 })
const winter = earned('season_winter_2025', 'season_winter_2025', 1, { levels: 1, target: 4, season: 'winter', seasonYear: 2025 })
const buddy = earned('buddy', 'buddy', 1, { levels: 1 })
const owl = earned('night_owl', 'night_owl', 1)

function news(props: { badges: EarnedBadge[], variant?: 'row' | 'card', fromImport?: boolean }) {
  const server = fakeServer()
  // No router is installed here, so the stub takes the link's place and exposes its target as a
  // prop.
  const wrapper = mount(BadgeNews, { props: { variant: 'row', ...props }, global: { stubs: { RouterLink: RouterLinkStub } } })
  return { server, wrapper, link: wrapper.getComponent(RouterLinkStub) }
}

// News about a single family opens that family through the query, while several families lead to
// the plain list. Badges with just one level are announced as a new badge instead of a new level.
test.each([
  [{ badges: [owl] }, 'open=night_owl', 'New level. Night owl. Level 1 of 3. See badges'],
  [{ badges: [days7, days30] }, 'open=streak', 'New level. 30 days in a row. Streak · level 2 of 3. See badges'],
  [{ badges: [winter] }, 'open=season_winter_2025', 'New badge. Winter 2025. See badges'],
  [{ badges: [buddy, winter], variant: 'card' as const }, '', '2 new badges. Buddy, Winter 2025. See badges'],
  [
    { badges: [days7, buddy, owl, winter], fromImport: true }, '',
    'New badge. 4 new badges. After your import · 7 days, Buddy and more. See badges',
  ],
])('new badges with the props %o are announced, linked and marked as shown', (props, query, spoken) => {
  const { server, wrapper, link } = news(props)
  // An empty query is filtered out, so that no question mark is left at the end.
  expect(link.props('to')).toBe(['/challenges/badges', query].filter(Boolean).join('?'))
  expect(link.attributes('aria-label')).toBe(spoken)
  expect(wrapper.findAllComponents(Badge).length).toBeLessThanOrEqual(3)
  // Mounting alone sends this. It lists every key, even that of the 7 days when only the 30 days
  // are announced.
  expect(server.call('POST /achievements/seen').body).toEqual({ keys: props.badges.map(({ key }) => key), shown: true })
})

test('a dismissed card of new badges animates out before it is removed', async () => {
  vi.useFakeTimers()
  const { wrapper } = news({ badges: [buddy], variant: 'card' })
  const close = wrapper.get('[data-testid=badge-news-dismiss]')
  await close.trigger('click')
  await vi.advanceTimersByTimeAsync(199)
  expect(wrapper.emitted('dismiss')).toBeUndefined()
  // A second click during the animation must not lead to a second dismiss event.
  await close.trigger('click')
  await vi.advanceTimersByTimeAsync(400)
  expect(wrapper.emitted('dismiss')).toHaveLength(1)
})

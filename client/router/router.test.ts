/*
 * Checks the route table and the section rules without mounting the app. A router with in-memory
 * history resolves paths to names and parameters, and the tab helpers are called directly. Since
 * nothing navigates, no page component is loaded.
 */
import { expect, test } from 'vitest'
import { createMemoryHistory, createRouter } from 'vue-router'
import { appRoutes } from './routes'
import { navTabOf, showsMenu, stickyTabOf } from './tabs'

const router = createRouter({ history: createMemoryHistory(), routes: appRoutes })

// Names are paths with hyphens for slashes, so `/a/b` and `/a-b` would collide, and vue-router
// would drop the earlier route.
test('all 95 routes have unique names', () => {
  expect(new Set(appRoutes.map(route => route.name)).size).toBe(95)
})

// Fixed segments must win over parameters, even where the parameter route is listed first, as with
// `/discover/bestsellers`.
test.for([
  ['/', 'index', {}],
  ['/buddy/club/new', 'buddy-club-new', {}],
  ['/buddy/club/42', 'buddy-club-id', { id: '42' }],
  ['/discover/bestsellers', 'discover-bestsellers', {}],
  ['/challenges/season', 'challenges-season', {}],
  ['/reading/7/session-done', 'reading-id-session-done', { id: '7' }],
  ['/challenges/color/7', 'challenges-color-userBookId', { userBookId: '7' }],
  ['/soon', 'soon-what', {}],
  ['/soon/a/b', 'soon-what', { what: ['a', 'b'] }],
] as const)('%s opens the route %s', ([path, name, params]) => {
  expect(router.resolve(path)).toMatchObject({ name, params })
})

// `/shelfie` shows that a prefix must end at a slash or at the end of the path.
test.for([
  ['/shelf/list', '/shelf'],
  ['/book/7', '/search'],
  ['/share/theme', '/profile'],
  ['/shelfie', null],
  ['/recap/share', null],
  ['/', null],
])('%s belongs to the section %s', ([path, tab]) => {
  expect(navTabOf(path ?? '')).toBe(tab)
})

test('a book stays in the section from which it was opened', () => {
  expect(stickyTabOf('/book/7', '/shelf')).toBe('/shelf')
  expect(stickyTabOf('/book/7', null)).toBe('/search')
  expect(stickyTabOf('/home', '/shelf')).toBe('/home')
  expect(stickyTabOf('/k/abc', '/shelf')).toBeNull()
})

// `/kit` is public without `menu: true`, so even readers get no side navigation there.
test.for([
  ['/book/7', true, true],
  ['/reading/7/session', false, false],
  ['/k/abc', true, false],
  ['/kit', false, false],
] as const)('%s has the side navigation: %s for a reader, %s for a guest', ([path, reader, guest]) => {
  const { meta } = router.resolve(path)
  expect([showsMenu(meta, true), showsMenu(meta, false)]).toEqual([reader, guest])
})

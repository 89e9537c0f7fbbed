/*
 * Checks turnMode with the app's real routes, since the result depends on their meta fields as
 * well as on the paths. modeOf resolves both paths without navigating and assumes a phone with
 * page turns enabled and no history steps, so each case names just what differs.
 */
import { expect, test } from 'vitest'
import { createMemoryHistory, createRouter, START_LOCATION } from 'vue-router'
import { appRoutes } from '@/router/routes'
import { turnMode, type Turn } from './turnMode'

const { resolve } = createRouter({ history: createMemoryHistory(), routes: appRoutes })

/**
 * The overrides come last, so that they can replace even the resolved routes.
 */
const modeOf = (from: string, to: string, turn: Partial<Turn> = {}) => turnMode({
  from: resolve(from), to: resolve(to), currentTab: null, screenClass: 'phone', isEnabled: true, historySteps: 0, ...turn,
})

test.for([
  ['/home', '/shelf', 'forward'],
  ['/profile', '/home', 'back'],
  ['/home', '/book/7', 'forward'],
  ['/book/7', '/author/3', 'forward'],
  ['/shelf/list', '/shelf', 'back'],
  ['/welcome', '/login', 'forward'],
  ['/login', '/welcome', 'back'],
  ['/onboarding/import', '/home', 'forward'],
  ['/home', '/welcome', 'back'],
  ['/home', '/reading/7/progress', 'fade'],
  ['/reading/7/progress', '/home', 'fade'],
] as const)('on a phone, the animation from %s to %s is "%s"', ([from, to, mode]) => {
  expect(modeOf(from, to)).toBe(mode)
})

test('browser history determines the direction instead of the paths', () => {
  expect(modeOf('/author/3', '/book/7', { historySteps: -1 })).toBe('back')
  expect(modeOf('/shelf', '/home', { historySteps: 1 })).toBe('forward')
})

test('larger screens don\'t animate a change of section', () => {
  expect(modeOf('/home', '/shelf', { screenClass: 'tablet', currentTab: '/home' })).toBe('still')
  // The shelf is already the current section, so this is a way back within it and not a change of
  // section.
  expect(modeOf('/book/7', '/shelf', { screenClass: 'tablet', currentTab: '/shelf' })).toBe('back')
  expect(modeOf('/settings/privacy', '/settings/blocked', { screenClass: 'wide' })).toBe('still')
  // The preview doesn't count as a split settings path, so even the wide screen animates it.
  expect(modeOf('/settings/shelves', '/settings/shelves-preview', { screenClass: 'wide' })).toBe('forward')
  expect(modeOf('/settings/privacy', '/settings/blocked', { screenClass: 'tablet' })).toBe('forward')
})

test('nothing is animated on launch, or if page turns are disabled', () => {
  expect(modeOf('/home', '/book/7', { isEnabled: false })).toBe('off')
  // START_LOCATION has no matched routes, which is how turnMode recognises the first page.
  expect(modeOf('/', '/book/7', { from: START_LOCATION })).toBe('off')
})

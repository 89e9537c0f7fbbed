// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest'
import { popModal, pushModal } from '@/stores/modals'
import { handleBackButton } from './backButton'

/**
 * Vitest moves `vi.mock` above the imports, so the objects its factories use must be hoisted too.
 * `press` does nothing until `addListener` replaces it with the app's own listener.
 */
const phone = vi.hoisted(() => ({
  press: (_: { canGoBack: boolean }) => {},
  minimizeApp: vi.fn(async () => {}),
}))
vi.mock('@capacitor/app', () => ({
  App: { ...phone, addListener: async (_: string, listener: typeof phone.press) => { phone.press = listener } },
}))

// The real router would import all pages.
const { router } = vi.hoisted(() => ({ router: { currentRoute: { value: { path: '/shelf' } }, back: vi.fn() } }))
vi.mock('@/router', () => ({ router }))

test('the back button closes overlays first, then goes back, and leaves the app from home', async () => {
  const escape = vi.fn()
  window.addEventListener('keydown', ({ key }) => escape(key))
  // Returns running totals of Escape keys, steps back and minimizing, so each press should raise
  // exactly one of the three numbers.
  const press = () => {
    phone.press({ canGoBack: true })
    return [escape, router.back, phone.minimizeApp].map(({ mock }) => mock.calls.length)
  }
  await handleBackButton()

  const sheet = {}
  pushModal(sheet)
  expect(press()).toEqual([1, 0, 0])
  popModal(sheet)
  expect(press()).toEqual([1, 1, 0])
  // `canGoBack` is still true here, so the path alone makes the app minimize instead of going
  // back.
  router.currentRoute.value.path = '/home'
  expect(press()).toEqual([1, 1, 1])
})

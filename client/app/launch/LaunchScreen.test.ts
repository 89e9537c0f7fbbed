// @vitest-environment happy-dom
import { mount } from '@vue/test-utils'
import { createPinia } from 'pinia'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { i18n, loadFallbackTexts } from '@/i18n'
import { router } from '@/router'
import { fakeServer } from '@/testing/fakeServer'
import LaunchScreen from './LaunchScreen.vue'

const reload = vi.fn()
const panel = () => document.querySelector('[data-testid="launch-error"]')

beforeEach(async () => {
  await loadFallbackTexts()
  vi.useFakeTimers()
  // `mockClear` returns the mock itself, so this line both forgets earlier calls and installs
  // `reload` in place of the real function.
  vi.spyOn(window.location, 'reload').mockImplementation(reload.mockClear())
  document.body.innerHTML = '<div id="l0" role="img"></div>'
})
afterEach(() => vi.useRealTimers())

/**
 * The launch promise is already resolved, but its callbacks still have to run. Advancing by 0 ms
 * lets them, without using up any of the retry interval.
 */
async function launchInto(outcome: string) {
  const screen = mount(LaunchScreen, {
    global: { plugins: [createPinia(), i18n, router], provide: { launch: Promise.resolve(outcome) } },
  })
  await vi.advanceTimersByTimeAsync(0)
  return screen
}

test('reloads the app after an offline launch as soon as the server responds', async () => {
  const server = fakeServer()
  const screen = await launchInto('offline')
  expect(panel()?.textContent).toContain('No connection')

  // The event starts a visible retry, and the button stays disabled while `GET /me` is unanswered.
  // A 502 has a status other than 0, so the failure changes from offline to down.
  window.dispatchEvent(new Event('online'))
  await vi.advanceTimersByTimeAsync(0)
  expect(panel()?.querySelector('button')?.disabled).toBe(true)
  server.call('GET /me').refuse('unknown', 502)
  await vi.advanceTimersByTimeAsync(0)
  expect(panel()?.textContent).toContain('can\'t be reached')
  expect(panel()?.querySelector('button')?.disabled).toBe(false)

  server.rules['GET /me'] = { id: 'emma' }
  expect(reload).not.toHaveBeenCalled()
  // Nothing is dispatched here, so only the ten-second interval can cause this attempt.
  await vi.advanceTimersByTimeAsync(10_000)
  expect(reload, 'the app retries without an event').toHaveBeenCalledOnce()
  screen.unmount()
})

// @vitest-environment happy-dom
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, test, vi } from 'vitest'
import { createApp } from 'vue'
import { ApiError } from '@/core/api'
import { useUiStore } from '@/stores/ui'
import { handleUncaughtErrors } from './handleUncaughtErrors'

const app = createApp({})
const crash = (thrown: unknown) => app.config.errorHandler?.(thrown, null, '')
const logged = () => JSON.parse(localStorage.getItem('ruvo.errors') ?? '[]') as { msg: string }[]
const toasted = () => useUiStore().toasts.map(toast => toast.params?.msg)

beforeEach(() => {
  vi.useFakeTimers()
  vi.spyOn(console, 'error').mockImplementation(() => {})
  localStorage.clear()
  setActivePinia(createPinia())
  // The app is shared by the tests, and the plugin also calls the handler it replaces. Without
  // this, a crash would be reported again by the handlers of earlier tests.
  app.config.errorHandler = undefined
  handleUncaughtErrors(app)
})

test('logs every crash, but shows the same one only once in three seconds', () => {
  crash(new Error('torn page'))
  vi.advanceTimersByTime(1000)
  crash(new Error('torn page'))
  // The repeat comes after 1000 ms, so it is logged but not shown.
  expect(logged()).toHaveLength(2)
  expect(toasted()).toEqual(['torn page'])

  // This makes 5000 ms since the first crash. Its timer cleared the remembered message at 3000 ms,
  // so the same text may be shown again.
  vi.advanceTimersByTime(4000)
  crash(new Error('torn page'))
  expect(useUiStore().toasts).toHaveLength(1)
})

test('the log keeps the last ten crashes and shortens long messages', () => {
  // The leading number makes each message different, so none counts as a repeat, and `parseInt`
  // can tell them apart in the log. With over 500 characters, each exceeds both limits: 300 in the
  // log and 160 in the toast.
  for (let n = 1; n <= 11; n++) crash(`${n} ${'x'.repeat(500)}`)
  expect(logged().map(({ msg }) => parseInt(msg))).toEqual([2, 3, 4, 5, 6, 7, 8, 9, 10, 11])
  expect(logged()[0]?.msg).toHaveLength(300)
  expect(toasted()[0]).toHaveLength(160)
})

test('neither logs nor shows failed calls, missing chunks and harmless warnings', () => {
  const gone = new TypeError('Failed to fetch dynamically imported module')
  // Vite announces a failed chunk with this event and carries the error as its payload, so the
  // same object must be thrown afterwards.
  window.dispatchEvent(Object.assign(new Event('vite:preloadError'), { payload: gone }))
  crash(gone)
  crash(new ApiError(500, 'internal'))
  // Not an `ApiError`, but a plain error with a `code`, which is expected as well.
  crash(Object.assign(new Error('Not implemented on web.'), { code: 'UNIMPLEMENTED' }))
  crash(new Error('ResizeObserver loop completed with undelivered notifications.'))
  expect(logged()).toEqual([])
  expect(toasted()).toEqual([])
  expect(console.error).not.toHaveBeenCalled()
})

test('shows a crash even if the stored log is invalid', () => {
  localStorage.setItem('ruvo.errors', 'not json')
  // A thrown value need not be an `Error`; this one is shown as JSON.
  crash({ reason: 'odd' })
  expect(toasted()).toEqual(['{"reason":"odd"}'])
})

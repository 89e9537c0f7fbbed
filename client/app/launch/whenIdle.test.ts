// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest'
import { ApiError } from '@/core/api'
import { runWhenIdle } from './whenIdle'

test('a failed task doesn\'t stop the next one, and unexpected errors are logged', async () => {
  const logError = vi.spyOn(console, 'error').mockImplementation(() => {})
  const next = vi.fn()
  const error = new TypeError('torn page')
  // One task rejects and the other throws before returning a promise. Both must be caught for
  // `next` to run.
  await runWhenIdle([() => Promise.reject(new ApiError(500, 'internal')), () => { throw error }, next])
  expect(next).toHaveBeenCalled()
  // The ApiError is missing from the log because it's an expected failure.
  expect(logError.mock.calls).toEqual([['[ruvo]', error]])
})

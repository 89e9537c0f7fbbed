// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest'
import { ApiError } from '@/core/api'
import { runWhenIdle } from './whenIdle'

test('what fails holds up nothing else, and a fault of ours shows itself', async () => {
  const told = vi.spyOn(console, 'error').mockImplementation(() => {})
  const next = vi.fn()
  const fault = new TypeError('torn page')
  await runWhenIdle([() => Promise.reject(new ApiError(500, 'internal')), () => { throw fault }, next])
  expect(next).toHaveBeenCalled()
  expect(told.mock.calls).toEqual([['[ruvo]', fault]])
})

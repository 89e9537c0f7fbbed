/*
 * Checks that loads with the same key share one request while the launch is pending, and that
 * sharing ends when the launch fails.
 */
import { expect, test, vi } from 'vitest'
import { dedupeDuringLaunch, trackLaunch } from './launchLoads'

test('overlapping loads share a request until the launch ends', async () => {
  let failLaunch = (_: Error) => {}
  trackLaunch(new Promise((_, reject) => { failLaunch = reject }))
  const load = vi.fn(async () => 'books')
  const loadTwice = () => Promise.all([dedupeDuringLaunch('shelf:read', load), dedupeDuringLaunch('shelf:read', load)])

  expect(await loadTwice()).toEqual(['books', 'books'])
  expect(load).toHaveBeenCalledTimes(1)
  await dedupeDuringLaunch('shelf:read', load)
  expect(load, 'a finished request isn\'t shared').toHaveBeenCalledTimes(2)

  failLaunch(new Error('no connection'))
  // The handler that ends the launch runs in a microtask after the rejection, so it needs this
  // turn first.
  await Promise.resolve()
  await loadTwice()
  expect(load).toHaveBeenCalledTimes(4)
})

// @vitest-environment happy-dom
import { mount } from '@vue/test-utils'
import { expect, test, vi } from 'vitest'
import { createMemoryHistory, createRouter } from 'vue-router'
import { useGoBack } from './useGoBack'

const page = { template: '<i />' }

test('a double tap goes one page back, not two', () => {
  const router = createRouter({ history: createMemoryHistory(), routes: [{ path: '/', component: page }] })
  // A known previous page and no target make backTarget return null, which leads to router.back.
  router.options.history.state.back = '/home'
  const back = vi.spyOn(router, 'back').mockReturnValue()
  let leave = () => {}
  mount({ ...page, setup: () => { leave = useGoBack() } }, { global: { plugins: [router] } })
  leave()
  // The mocked router leaves the page mounted, so only the limit of 500 milliseconds can stop this
  // second call.
  leave()
  expect(back).toHaveBeenCalledOnce()
})

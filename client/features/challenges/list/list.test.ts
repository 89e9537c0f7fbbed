// @vitest-environment happy-dom
import { flushPromises, mount } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { expect, test } from 'vitest'
import { createMemoryHistory, createRouter } from 'vue-router'
import { fakeServer } from '@/testing/fakeServer'
import { useChallengesPage } from './useChallengesPage'

// Each row holds a label, whether the reader leaves before the response, and the path expected at
// the end.
test.each([
  ['reader on the page', false, '/challenges/new'],
  ['reader on another page', true, '/'],
])('a new challenge opens only if the reader is still on the page: %s', async (_, leaves, path) => {
  setActivePinia(createPinia())
  const server = fakeServer()
  // One route matches every path, so the router accepts the new challenge's address without the
  // real pages.
  const router = createRouter({ history: createMemoryHistory(), routes: [{ path: '/:any(.*)', component: {} }] })
  await router.push('/')
  let press = () => {}
  const page = mount({
    // The composable must run in setup, since it registers a mounted hook, gets the router and
    // remembers the scope of the page. The start function is handed out so that the test can call
    // it later.
    setup() {
      const { start } = useChallengesPage()
      press = () => { void start({ kind: 'abc' }) }
    },
    render: () => null,
  }, { global: { plugins: [router] } })

  press()
  // Unmounting stops the scope of the page while the request is pending. The challenge is still
  // created, but the path stays at "/".
  if (leaves) page.unmount()
  server.call('POST /challenges').answer({ id: 'new' })
  await flushPromises()
  expect(router.currentRoute.value.path).toBe(path)
})

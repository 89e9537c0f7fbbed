// @vitest-environment happy-dom
import { flushPromises } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { expect, onTestFinished, test } from 'vitest'
import { effectScope, nextTick } from 'vue'
import { trackLaunch } from '@/core/launchLoads'
import { useShelfStore } from '@/stores/bookcase'
import { fakeServer } from '@/testing/fakeServer'
import { useShelfList } from './useShelfList'

const none = { items: [], counts: {} }

/** Opens the list after the bookcase has loaded the read books. */
async function openList() {
  trackLaunch(Promise.resolve())
  await flushPromises()
  setActivePinia(createPinia())
  const server = fakeServer({ 'GET /shelf/books?tab=read': none })
  await useShelfStore().loadTab('read')
  // Without the rule, later requests for this tab stay open until a test answers or refuses them.
  delete server.rules['GET /shelf/books?tab=read']
  // The scope owns the effects of the composable outside a component and stops them after the
  // test.
  const scope = effectScope()
  onTestFinished(() => scope.stop())
  const list = scope.run(() => useShelfList()) as ReturnType<typeof useShelfList>
  return { server, list }
}

test('each tab shows the result of its own latest request', async () => {
  const { server, list } = await openList()
  expect(list.view.value).toBe('waiting')

  list.tab.value = 'tbr'
  await nextTick()
  expect(list.view.value).toBe('waiting')
  server.call('GET /shelf/books?tab=tbr').answer(none)
  await flushPromises()
  expect(list.view.value).toBe('empty')

  list.tab.value = 'read'
  await nextTick()
  // The first call was the load in `openList`. The other two come from opening the list and from
  // returning to the tab.
  const [, earlier, later] = server.calls.filter(({ name }) => name === 'GET /shelf/books?tab=read')
  later?.answer(none)
  await flushPromises()
  expect(list.view.value).toBe('empty')
  // This refusal arrives after the newer answer and must not replace its result.
  earlier?.refuse('unknown', 500)
  await flushPromises()
  expect(list.view.value).toBe('empty')
})

test('the books of a loaded tab stay visible if refetching them fails', async () => {
  const { server, list } = await openList()
  list.tab.value = 'tbr'
  await nextTick()
  list.tab.value = 'read'
  await nextTick()
  server.call('GET /shelf/books?tab=read').refuse('unknown', 500)
  await flushPromises()
  // The loaded tab has no books, so `empty` means that its earlier result is still shown despite
  // the failure.
  expect(list.view.value).toBe('empty')
})

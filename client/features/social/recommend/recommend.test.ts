// @vitest-environment happy-dom
import { flushPromises, enableAutoUnmount, mount } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { h } from 'vue'
import { createMemoryHistory, createRouter } from 'vue-router'
import { useUiStore } from '@/stores/ui'
import { fakeServer } from '@/testing/fakeServer'
import { useRecommendation } from './useRecommendation'

// Unmounts each page after its test, so that its watchers can't react during the next one.
enableAutoUnmount(afterEach)
beforeEach(() => { setActivePinia(createPinia()) })

/**
 * Id, username and display name are the same, so one short string serves in paths, request bodies
 * and texts.
 */
const friends = ['ana', 'bo'].map(id => ({ person: { id, username: id, displayName: id }, reading: null }))

async function openPage(path: string) {
  const router = createRouter({
    history: createMemoryHistory(), routes: [{ path: '/:any(.*)', component: { render: () => h('div') } }],
  })
  // The router must be at the path before the composable runs, because the book and the recipient
  // come from the query.
  await router.push(path)
  let page: ReturnType<typeof useRecommendation> | undefined
  mount({ setup() { page = useRecommendation() }, render: () => h('div') }, { global: { plugins: [router] } })
  await flushPromises()
  return { router, page: page as ReturnType<typeof useRecommendation> }
}

test('the book and the friends load independently of each other', async () => {
  const server = fakeServer({ 'GET /social/friends': friends })
  const { page } = await openPage('/buddy/recommend?book=emma&to=bo')
  // The friends are answered by a rule, but the book has none, so its request stays open until it
  // is refused here.
  server.call('GET /books/emma').refuse('not_found', 404)
  await flushPromises()
  expect([page.friends.value?.length, page.names.value, page.book.value, page.isPickingBook.value]).toEqual([2, 'bo', null, false])
  expect(useUiStore().toasts).toHaveLength(1)

  // A new Pinia drops the friends loaded above, so they must be requested again.
  setActivePinia(createPinia())
  const broken = fakeServer({ 'GET /books/emma': { id: 'emma' } })
  const { page: second } = await openPage('/buddy/recommend?book=emma')
  broken.call('GET /social/friends').dropConnection()
  await flushPromises()
  expect([second.failed.value, second.book.value?.id]).toEqual([true, 'emma'])
  // Not awaited, because the request it starts is answered only on the next line.
  void second.load()
  broken.call('GET /social/friends').answer(friends)
  await flushPromises()
  expect([second.failed.value, second.friends.value?.length]).toEqual([false, 2])
})

test('the book picker opens on each visit without a book, even if the friends are cached', async () => {
  fakeServer({ 'GET /social/friends': friends })
  // Both visits share one Pinia, so the second finds the friends that the first has loaded.
  for (const _ of ['first visit', 'second visit']) {
    const { page } = await openPage('/buddy/recommend')
    expect(page.isPickingBook.value).toBe(true)
  }
})

test('a recommendation stays in the form if the server refuses it, and can be sent again', async () => {
  const server = fakeServer({ 'GET /social/friends': friends, 'GET /books/emma': { id: 'emma' } })
  const { page, router } = await openPage('/buddy/recommend?book=emma&to=bo')
  page.chosen.value.push('ana')
  page.message.value = '  Read it!  '
  const sending = page.send()
  // The recipient from the query comes before the one added by hand. The message is trimmed in the
  // request only, and the form keeps its spaces.
  expect(server.call('POST /social/recommendations').body)
    .toEqual({ bookId: 'emma', to: ['bo', 'ana'], message: 'Read it!', suggestBuddy: true })
  server.call('POST /social/recommendations').refuse('not_friends', 403)
  await sending
  // The refusal leaves the recipients and the untrimmed text in place, so the second attempt needs
  // no new input.
  expect([page.chosen.value, page.message.value]).toEqual([['bo', 'ana'], '  Read it!  '])

  const again = page.send()
  server.call('POST /social/recommendations').answer()
  await again
  expect(router.currentRoute.value.path).toBe('/buddy')
  // Toasts of both attempts add up in the store, the error first. The names read "ana and bo"
  // although bo was chosen first.
  expect(useUiStore().toasts.map(({ key, params }) => [key, params?.names])).toEqual([
    ['social.errors.not_friends', undefined], ['social.g4.sent', 'ana and bo'],
  ])
})

// @vitest-environment happy-dom
import { flushPromises } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { expect, test } from 'vitest'
import { effectScope } from 'vue'
import type { CurrentUser, UserSettings } from '@contract/records'
import { useAuthStore } from '@/stores/auth'
import { useUiStore } from '@/stores/ui'
import { fakeServer } from '@/testing/fakeServer'
import { useHomeBlocks } from './useHomeBlocks'

function openPage() {
  setActivePinia(createPinia())
  const server = fakeServer()
  // The user is stored before the composable runs, because its immediate watch fills the list at
  // once. An empty saved list gives the default order.
  useAuthStore().me = { settings: { homeBlocks: [], motion: true } as unknown as UserSettings } as CurrentUser
  const page = effectScope().run(useHomeBlocks)
  if (!page) throw new Error('no scope')
  const patch = () => server.call('PATCH /me/settings')
  return {
    ...page,
    server,
    patch,
    // Hidden blocks stand in parentheses. Unlike `shownBlocks`, this list ends with the date,
    // which is saved with the blocks but isn't one of them.
    sentBlocks: () => (patch().body as UserSettings).homeBlocks.map(({ key, visible }) => visible ? key : `(${key})`).join(' '),
    shownBlocks: () => page.blocks.value.map(({ key, visible }) => visible ? key : `(${key})`).join(' '),
    toasts: () => useUiStore().toasts.map(({ key }) => key),
  }
}

const defaultBlocks = 'continue goals stamps recap buddy readalong'
const withoutRecap = 'continue goals stamps (recap) buddy readalong'

test('shows an error if the recap can\'t be hidden, unless the server doesn\'t support the recap', async () => {
  const { setVisible, patch, server, sentBlocks, shownBlocks, toasts } = openPage()
  void setVisible('recap', false)
  expect([shownBlocks(), sentBlocks()]).toEqual([withoutRecap, `${withoutRecap} date`])
  patch().refuse('unavailable', 503)
  await flushPromises()
  // A 503 says nothing about the list itself, so the change is undone and reported, without a
  // second request.
  expect([shownBlocks(), toasts(), server.calls.length]).toEqual([defaultBlocks, ['errors.unavailable'], 1])

  void setVisible('recap', false)
  patch().refuse('invalid', 400)
  await flushPromises()
  // A 400 may mean that the server doesn't know the recap, so the list is sent again without it:
  // one call from before, the rejected one and this one make 3.
  expect([sentBlocks(), server.calls.length]).toEqual(['continue goals stamps buddy readalong date', 3])
  patch().answer(patch().body)
  await flushPromises()
  // The saved list now lacks the recap, which therefore shows again in its default place. The only
  // toast is the one from the 503.
  expect([shownBlocks(), toasts()]).toEqual([defaultBlocks, ['errors.unavailable']])
})

test('doesn\'t resend a rejected list after a newer one', async () => {
  const { setVisible, move, dateVisible, patch, server, sentBlocks, shownBlocks } = openPage()
  void setVisible('recap', false)
  const first = patch()
  // Setting the date and moving a block each send a whole list, so the first request is no longer
  // the newest.
  dateVisible.value = false
  move(0, 2)
  expect(sentBlocks()).toBe('goals stamps continue (recap) buddy readalong (date)')
  first.refuse('invalid', 400)
  await flushPromises()
  // The count stays at 3 because `saveBlocks` retries a rejected list only while it is the newest.
  expect([shownBlocks(), server.calls.length]).toEqual(['goals stamps continue (recap) buddy readalong', 3])
})

test('a dragged block lands where it is dropped, even if an earlier change fails during the drag', async () => {
  const { move, drag, patch, sentBlocks, shownBlocks } = openPage()
  move(5, 0)
  const row = { clientY: 0, currentTarget: null } as PointerEvent
  drag.down(1, row)
  patch().refuse('unavailable', 503)
  await flushPromises()
  // The failed move is already undone in the settings, but the list keeps its order until the drag
  // ends.
  expect(shownBlocks()).toBe('readalong continue goals stamps recap buddy')
  drag.move({ ...row, clientY: 70 })
  drag.up()
  // Dragging `continue` down by 70 takes it from index 1 to 2, counted in the order that was on
  // screen.
  expect(sentBlocks()).toBe('readalong goals continue stamps recap buddy date')
})

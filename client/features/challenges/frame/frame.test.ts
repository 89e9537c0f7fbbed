// @vitest-environment happy-dom
import { flushPromises, enableAutoUnmount, mount } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { effectScope, ref } from 'vue'
import type { ChallengeBook, ChallengeSlot } from '@contract/records'
import { loadFallbackTexts } from '@/i18n'
import { useUiStore } from '@/stores/ui'
import { fakeServer } from '@/testing/fakeServer'
import { dayKey } from '@/utils/dates/days'
import { pickerGroups, slotsByBook } from './slots'
import SlotsBookPicker from './SlotsBookPicker.vue'
import { useChallenge } from './useChallenge'

enableAutoUnmount(afterEach)
beforeAll(loadFallbackTexts)
beforeEach(() => setActivePinia(createPinia()))

/**
 * Loading a challenge sends this day in the query, so the expected request paths must contain the
 * same value.
 */
const today = dayKey()
/**
 * A slot with a book counts as filled automatically unless another source is given. Without a book
 * the source is empty, which marks the slot as open.
 */
const slot = (key: string, userBookId: string | null = null, source = userBookId ? 'auto' : '') =>
  ({ key, source, book: userBookId ? { userBookId } : null }) as ChallengeSlot
const book = (userBookId: string, letter = '') => ({ book: { userBookId, title: userBookId }, letter }) as ChallengeBook

test('the open challenge stays visible and editable until the next one has loaded', async () => {
  const server = fakeServer()
  const id = ref('a')
  // The composable creates a watcher and computed values outside any component, so the scope owns
  // them here, and stopping it ends them.
  const scope = effectScope()
  const { detail, failed, load, setSlot } = scope.run(() => useChallenge(id)) as ReturnType<typeof useChallenge>
  // The promise is kept instead of awaited at once, because it can't settle until the server has
  // been told what to answer.
  const [first] = [load()]
  server.call(`GET /challenges/a?today=${today}`).answer({ id: 'a', done: 1 })
  await first

  id.value = 'b'
  void load()
  // Challenge b is still loading, so a is on the screen and the change must go to a, although the
  // current id is already b. The slash in the slot key has to arrive as %2F, or it would split the
  // path.
  const writing = setSlot('A/B', 'book')
  const write = server.call('PUT /challenges/a/slots/A%2FB')
  expect([detail.value?.id, write.body]).toEqual(['a', { userBookId: 'book', today }])
  server.call(`GET /challenges/b?today=${today}`).answer({ id: 'b', done: 5 })
  await flushPromises()
  // The response for a arrives when b is already shown. It is stored under a, so b keeps its 5
  // done, and going back to a shows 2 done without another load.
  write.answer({ id: 'a', done: 2 })
  expect([await writing, detail.value]).toEqual([true, { id: 'b', done: 5 }])
  id.value = 'a'
  expect(detail.value).toEqual({ id: 'a', done: 2 })

  // The failure isn't reported, since the reader has left challenge c.
  id.value = 'c'
  void load()
  // The id changes before the request for c fails. The failure is recorded under c, while the flag
  // is looked up for the current id a, so it stays false and no toast appears.
  id.value = 'a'
  server.call(`GET /challenges/c?today=${today}`).dropConnection()
  await flushPromises()
  expect([failed.value, useUiStore().toasts]).toEqual([false, []])
  scope.stop()
})

test('the book chosen for a slot is sent again if the response is lost', async () => {
  const server = fakeServer()
  const scope = effectScope()
  const { detail, load, setSlot } = scope.run(() => useChallenge('a')) as ReturnType<typeof useChallenge>
  const loading = load()
  server.call(`GET /challenges/a?today=${today}`).answer({ id: 'a', done: 0 })
  await loading

  const writing = setSlot('A', 'book')
  server.call('PUT /challenges/a/slots/A').dropConnection()
  // The repeated request goes out only after the lost connection has been handled, so the promises
  // must settle before the second call can be answered.
  await flushPromises()
  server.call('PUT /challenges/a/slots/A').answer({ id: 'a', done: 1 })
  // The second response counts as a normal save: the result is true, the challenge is updated, and
  // the reader sees no error for the first attempt.
  expect([await writing, detail.value, useUiStore().toasts]).toEqual([true, { id: 'a', done: 1 }, []])
  scope.stop()
})

test('the book picker groups matching books, and lists books of other slots last', () => {
  // Slot C has no book and adds no entry, so the map holds only "here" in A and "there" in B.
  const owners = slotsByBook([slot('A', 'here'), slot('B', 'there'), slot('C')])
  const books = [book('there', 'A'), book('other'), book('here', 'A'), book('free', 'A')]
  // Slot A is being filled. Books outside other slots keep their order, giving other, here, free,
  // and then "there" follows because it belongs to B. Splitting that list by the letter A leaves
  // here, free, there as matches, and "other" as the rest.
  const { match, rest } = pickerGroups(books, ({ letter }) => letter === 'A', owners, 'A')
  expect([match, rest].map(group => group.map(({ book }) => book.userBookId)))
    .toEqual([['here', 'free', 'there'], ['other']])
})

test('saving a slot doesn\'t close the book picker if it is already open for another slot', async () => {
  // Resolvers of the pending writes, oldest first, so the test decides when each one finishes and
  // whether it succeeded.
  const answers: ((isWritten: boolean) => void)[] = []
  const detail = ref({ slots: [slot('A', 'x', 'manual'), slot('B')], books: [book('x'), book('y')] })
  const setSlot = vi.fn(() => {
    // A real change also replaces the record before the response arrives.
    detail.value = { ...detail.value }
    return new Promise<boolean>(resolve => { answers.push(resolve) })
  })
  const ch = { detail, setSlot } as unknown as ReturnType<typeof useChallenge>
  const picker = mount(SlotsBookPicker, {
    props: { open: true, ch, slotKey: 'A', heading: '', slotName: key => key },
  })
  const choose = (name: string) => picker.get(`[data-testid="${name}"]`).trigger('click')
  const answer = async (isWritten: boolean) => {
    answers.shift()?.(isWritten)
    await flushPromises()
  }

  await choose('picker-auto')
  await choose('picker-book')
  expect(setSlot.mock.calls, 'a second choice is ignored while the first is pending').toEqual([['A', null]])
  // The picker moves on to slot B while the write for A is still pending. The answer for A must
  // not close it under the reader's hands.
  await picker.setProps({ slotKey: 'B' })
  await answer(true)
  expect(picker.emitted('close')).toBeUndefined()

  await choose('picker-book')
  // A refused write resolves to false instead of rejecting. The picker stays open and must accept
  // the same choice again, which the next click checks.
  await answer(false)
  expect(picker.emitted('close'), 'a refused choice can be made again').toBeUndefined()
  await choose('picker-book')
  await answer(true)
  expect(picker.emitted('close')).toHaveLength(1)
})

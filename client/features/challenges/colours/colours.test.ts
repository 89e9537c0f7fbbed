// @vitest-environment happy-dom
import { enableAutoUnmount, flushPromises, mount } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeAll, expect, test, vi } from 'vitest'
import { ref } from 'vue'
import type { Challenge, ChallengeSlot } from '@contract/records'
import { i18n, loadFallbackTexts } from '@/i18n'
import { fakeServer } from '@/testing/fakeServer'
import PaintTile from './PaintTile.vue'
import SlotsColor from './SlotsColor.vue'
import SlotsColorSheet from './SlotsColorSheet.vue'

// Each mounted component is removed after its test, so its watchers can't react to what a later
// test does.
enableAutoUnmount(afterEach)
beforeAll(loadFallbackTexts)

test('saving a colour doesn\'t close the sheet of another book', async () => {
  setActivePinia(createPinia())
  // The key doubles as the title and, with "book" added, as the book's id, so 'red' stands for the
  // slot of "red book".
  const slot = (key: string) => ({ key, source: 'auto', book: { userBookId: `${key} book`, title: key } }) as ChallengeSlot
  const challenge = { id: 'colours', done: 2, total: 10, slots: [slot('red'), slot('blue')] } as Challenge
  const load = vi.fn()
  const board = mount(SlotsColor, {
    props: { challenge, ch: { detail: ref(challenge), load } as never },
    global: { stubs: { SlotsColorSheet: true, TopBar: true, SlotsBookPicker: true, RouterLink: true } },
  })
  // The sheet is a stub that runs no code of its own, so the test emits its events by hand and
  // reads the props that the board passes to it.
  const sheet = board.getComponent(SlotsColorSheet)
  const open = (colour: string) =>
    board.findAllComponents(PaintTile).find(tile => tile.props('colour') === colour)?.trigger('click')
  await open('red')
  sheet.vm.$emit('close')
  await open('blue')
  // The save of the red book finishes only after the blue one has been opened. The challenge is
  // loaded again, but the sheet must stay on the blue book.
  sheet.vm.$emit('saved', { id: 'red book' })
  await board.vm.$nextTick()
  expect([sheet.props('userBookId'), load.mock.calls.length]).toEqual(['blue book', 1])

  // This time the saved book is the one in the open sheet, so the sheet closes.
  sheet.vm.$emit('saved', { id: 'blue book' })
  await board.vm.$nextTick()
  expect(sheet.props('open')).toBe(false)
})

test('the colour sheet suggests the colour that the server has measured', async () => {
  setActivePinia(createPinia())
  // The tint is set while the reader's own colour is null, so the suggestion comes from the tint
  // and no cover image has to be loaded or measured.
  const book = { id: 'emma', title: 'Emma', authors: [], coverUrl: '/api/covers/1', coverTint: '#2050C8' }
  fakeServer({ 'GET /library/my-emma': { id: 'my-emma', coverColor: null, book } })
  const sheet = mount(SlotsColorSheet, { props: { open: true, userBookId: 'my-emma' }, global: { plugins: [i18n] } })
  // The suggestion is set only after the book has been fetched, so the pending promises must
  // settle first.
  await flushPromises()
  expect(sheet.get('[data-testid="color-suggestion"]').text()).toContain('Ruvo saw Blue')
})

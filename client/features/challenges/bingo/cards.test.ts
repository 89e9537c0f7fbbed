// @vitest-environment happy-dom
import { flushPromises, enableAutoUnmount, mount } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeAll, beforeEach, expect, test } from 'vitest'
import { createMemoryHistory, createRouter } from 'vue-router'
import { addDays } from '@contract/days'
import type { Challenge, CurrentUser } from '@contract/records'
import { loadFallbackTexts } from '@/i18n'
import { useAuthStore } from '@/stores/auth'
import { fakeServer } from '@/testing/fakeServer'
import { dayKey } from '@/utils/dates/days'
import SlotsBingoCards from './SlotsBingoCards.vue'

// Unmounts the cards after each test, including those of tests that open several at once.
enableAutoUnmount(afterEach)
beforeAll(loadFallbackTexts)
// Typed texts outlive a mounted card, so without this the text of one test would fill the fields
// of the next.
beforeEach(() => {
  localStorage.clear()
  setActivePinia(createPinia())
})

const today = dayKey()
/**
 * Gives the keys "0", "1" and "2". Squares 0 and 1 hold the books `first` and `second`, and square
 * 2 is empty, because `null && …` stays null.
 */
const slots = ['first', 'second', null].map((id, key) => ({ key: `${key}`, book: id && { userBookId: id } }))
/**
 * A card has 25 squares, and here they all get the same text.
 */
const squares = (text: string) => Array.from({ length: 25 }, () => text)

interface Card { status?: string, endsOn?: string, label?: string, stoppedCustomTexts?: string[] }

/**
 * Mounts the cards for a running challenge on its own page. Fields in `card` replace those of the
 * challenge, while `label` becomes the text of all 25 squares. The challenge has only the fields
 * needed here, hence the cast.
 */
async function openCards(mode: 'templates' | 'custom', { label = 'Debut', ...card }: Card = {}) {
  const server = fakeServer()
  // One catch-all route accepts each path, so a test can tell from the path alone where the reader
  // was led.
  const router = createRouter({ history: createMemoryHistory(), routes: [{ path: '/:any(.*)', component: {} }] })
  await router.push('/challenges/old')
  const challenge = { id: 'old', year: 2025, status: 'active', endsOn: today, slots, ...card } as unknown as Challenge
  const cards = mount(SlotsBingoCards, {
    props: { mode, template: 'classic', challenge, labels: squares(label) },
    global: { plugins: [router] },
  })
  const firstField = () => cards.get<HTMLInputElement>('[data-testid="bingo-own-0"]')
  const press = (name: string) => cards.get(`[data-testid="${name}"]`).trigger('click')
  const path = () => router.currentRoute.value.path
  return { server, cards, challenge, firstField, press, path }
}

// The flags say whether the old card is archived and whether the new card's page opens. The card
// from a past year still has the status `active`, so there only its end date, yesterday, can
// prevent archiving.
test.each<[string, Card & { hasLeft?: boolean }, { isArchived: boolean, isOpened: boolean }]>([
  ['active card', {}, { isArchived: true, isOpened: true }],
  ['active card, although the reader has left the page', { hasLeft: true }, { isArchived: true, isOpened: false }],
  ['full card', { status: 'completed' }, { isArchived: false, isOpened: true }],
  ['card from a past year', { endsOn: addDays(today, -1) }, { isArchived: false, isOpened: true }],
])('a replaced bingo card is archived only if it is still active: %s', async (_, { hasLeft, ...card }, { isArchived, isOpened }) => {
  const { server, cards, press, path } = await openCards('templates', card)
  await press('bingo-template-season')
  const call = server.call('POST /challenges')
  expect(call.body).toMatchObject({ kind: 'bingo', year: 2025, today, config: { template: 'season' } })
  // The request to archive must wait for the answer, otherwise a refused creation would leave the
  // reader without a card.
  expect(server.calls, 'the new card is created first').toHaveLength(1)
  // Unmounting between request and answer plays a reader who leaves early. The old card must still
  // be archived, but the path must not change.
  if (hasLeft) cards.unmount()
  call.answer({ id: 'new' })
  await flushPromises()
  if (isArchived) {
    const change = server.call('PATCH /challenges/old')
    expect(change.body).toEqual({ status: 'archived', today })
    change.answer({})
    await flushPromises()
  }
  // The count also rules out an unwanted second request: a full or past card allows the POST only,
  // an active one the POST and the PATCH.
  expect([server.calls.length, path() === '/challenges/new']).toEqual([isArchived ? 2 : 1, isOpened])
})

test('the page of a bingo card that another device has replaced leads to the list, but not while its own new card opens', async () => {
  const { server, cards, challenge, press, path } = await openCards('templates')
  await press('bingo-template-season')
  // The archived status arrives while the POST is still unanswered, so the page can't yet tell
  // another device's card from its own. It has to stay until the refusal settles this.
  await cards.setProps({ challenge: { ...challenge, status: 'archived' } })
  await flushPromises()
  expect(path()).toBe('/challenges/old')
  server.call('POST /challenges').refuse('challenge_exists')
  await flushPromises()
  expect(path()).toBe('/challenges')
})

test('if the server refuses a custom bingo card, the old card and the typed texts are kept', async () => {
  // The family emoji is one visible character but 8 UTF-16 units, so the label has 46 units.
  // Cutting by units could leave a part of the family behind.
  const { server, cards, firstField, press } = await openCards('custom', { label: `${'x'.repeat(38)}👩‍👩‍👧` })
  expect(firstField().element.value, 'an emoji is removed as a whole').toBe('x'.repeat(38))
  // A square with only spaces counts as empty and blocks saving.
  await firstField().setValue('  ')
  expect(cards.get<HTMLButtonElement>('[data-testid="bingo-own-save"]').element.disabled).toBe(true)

  await firstField().setValue(' A fox ')
  await press('bingo-own-save')
  const call = server.call('POST /challenges')
  // The request has the trimmed text, while the field keeps its spaces, as the last line of this
  // test shows.
  expect((call.body as { config: { custom: string[] } }).config.custom[0]).toBe('A fox')
  // Square 0 has a new text, so square 1 is the one that still has both its old text and a book.
  expect(call.body, 'unchanged squares keep their books').toMatchObject({ books: { 1: 'second' } })
  call.refuse('invalid_config')
  await flushPromises()
  // A single call means that the old card wasn't archived, and `undefined` means that `close` was
  // never emitted.
  expect([server.calls.length, cards.emitted('close'), firstField().element.value]).toEqual([1, undefined, ' A fox '])
})

test('texts typed for a custom bingo card are kept for their reader until the card is created', async () => {
  // A new Pinia for each opening acts like a restart of the app: only what is stored on the device
  // survives. The reader must be set before mounting.
  const openAs = (id: string, label?: string) => {
    setActivePinia(createPinia())
    useAuthStore().me = { id, settings: {} } as CurrentUser
    return openCards('custom', { label })
  }
  await (await openAs('mara')).firstField().setValue('A fox')
  expect((await openAs('ben')).firstField().element.value).toBe('Debut')

  const { server, cards, press } = await openAs('mara', 'Summer')
  const values = cards.findAll('input').map(({ element }) => element.value)
  // Only square 0 was typed by this reader. The other 24 follow the new label "Summer" and not
  // "Debut", so untouched squares aren't stored.
  expect(values, 'other squares have the texts of the current card').toEqual(['A fox', ...squares('Summer').slice(1)])
  await press('bingo-own-save')
  server.call('POST /challenges').answer({ id: 'own' })
  await flushPromises()
  server.call('PATCH /challenges/old').answer({})
  await flushPromises()
  // The typed "A fox" is gone once the card exists, so the field shows the label again.
  expect((await openAs('mara')).firstField().element.value).toBe('Debut')
})

test('a stopped custom bingo card comes back with its texts, and without the books of the current card', async () => {
  // Texts 1 to 24 equal those of the current card, so comparing texts alone would carry over the
  // book of square 1.
  const stoppedCustomTexts = ['A fox', ...squares('Debut').slice(1)]
  const { server, firstField, press } = await openCards('custom', { stoppedCustomTexts })
  expect(firstField().element.value).toBe('A fox')
  await press('bingo-own-save')
  expect(server.call('POST /challenges').body).toMatchObject({ config: { custom: stoppedCustomTexts }, books: {} })
})

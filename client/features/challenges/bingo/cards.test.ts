// @vitest-environment happy-dom
import { flushPromises, enableAutoUnmount, mount } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { createMemoryHistory, createRouter } from 'vue-router'
import { addDays } from '@contract/days'
import type { BingoTemplate } from '@contract/keys'
import type { Challenge } from '@contract/records'
import { loadFallbackTexts } from '@/i18n'
import { fakeServer } from '@/testing/fakeServer'
import { dayKey } from '@/utils/dates/days'
import SlotsBingoCards from './SlotsBingoCards.vue'

enableAutoUnmount(afterEach)
beforeAll(loadFallbackTexts)
beforeEach(() => setActivePinia(createPinia()))

const today = dayKey()
const slots = ['first', 'second', null].map((id, key) => ({ key: `${key}`, book: id && { userBookId: id } }))

interface Card { id?: string, template?: BingoTemplate, label?: string, status?: string, endsOn?: string }

async function openCards(
  mode: 'templates' | 'custom',
  { id = 'old', template = 'classic', label = 'Debut', status = 'active', endsOn = today }: Card = {},
) {
  const server = fakeServer()
  const router = createRouter({ history: createMemoryHistory(), routes: [{ path: '/:any(.*)', component: {} }] })
  await router.push('/challenges/old')
  const patch = vi.fn(() => Promise.resolve(true))
  const cards = mount(SlotsBingoCards, {
    props: {
      mode, ch: { patch } as never, template,
      challenge: { id, year: 2025, status, endsOn, slots } as unknown as Challenge,
      labels: Array.from({ length: 25 }, () => label),
    },
    global: { plugins: [router] },
  })
  return { server, router, patch, cards }
}

test.each([
  ['active card', { hasLeft: false, status: 'active' }, [[{ status: 'archived' }, 'old']], [['/challenges/new']]],
  ['active card, although the reader has left the page', { hasLeft: true, status: 'active' }, [[{ status: 'archived' }, 'old']], []],
  ['full card', { hasLeft: false, status: 'completed' }, [], [['/challenges/new']]],
  ['card from a past year', { hasLeft: false, endsOn: addDays(today, -1) }, [], [['/challenges/new']]],
])('a replaced bingo card is archived only if it is still active: %s', async (_, { hasLeft, ...card }, changes, ways) => {
  const { server, router, patch, cards } = await openCards('templates', card)
  const lead = vi.spyOn(router, 'replace')
  await cards.get('[data-testid="bingo-template-season"]').trigger('click')
  const call = server.call('POST /challenges')
  expect(call.body).toMatchObject({ kind: 'bingo', year: 2025, today, config: { template: 'season' } })
  expect(patch).not.toHaveBeenCalled()
  if (hasLeft) cards.unmount()
  call.answer({ id: 'new' })
  await flushPromises()
  expect(patch.mock.calls).toEqual(changes)
  expect(lead.mock.calls).toEqual(ways)
})

test('if the server refuses a custom bingo card, the old card and the typed texts are kept', async () => {
  const { server, patch, cards } = await openCards('custom', { label: `${'x'.repeat(38)}👩‍👩‍👧` })
  const field = cards.get<HTMLInputElement>('[data-testid="bingo-own-0"]')
  expect(field.element.value, 'an emoji is removed as a whole').toBe('x'.repeat(38))
  await field.setValue('  ')
  const save = cards.get<HTMLButtonElement>('[data-testid="bingo-own-save"]')
  expect(save.element.disabled).toBe(true)

  await field.setValue(' A fox ')
  await save.trigger('click')
  const call = server.call('POST /challenges')
  expect((call.body as { config: { custom: string[] } }).config.custom[0]).toBe('A fox')
  expect(call.body, 'unchanged squares keep their books').toMatchObject({ books: { 1: 'second' } })
  call.refuse('invalid_config')
  await flushPromises()
  expect([patch.mock.calls, cards.emitted('close'), field.element.value]).toEqual([[], undefined, ' A fox '])
})

test('the typed texts of a custom bingo card are still in the editor after a template replaces the card', async () => {
  const firstSquare = async (id: string) => {
    const { cards, server } = await openCards('custom', { id })
    return { field: cards.get<HTMLInputElement>('[data-testid="bingo-own-0"]'), cards, server }
  }
  const first = await firstSquare('summer')
  await first.field.setValue('A fox')
  first.cards.unmount()
  expect((await firstSquare('autumn')).field.element.value, 'another card has its own texts').toBe('Debut')

  const { server, cards } = await openCards('templates', { id: 'summer' })
  await cards.get('[data-testid="bingo-template-season"]').trigger('click')
  server.call('POST /challenges').answer({ id: 'winter' })
  await flushPromises()
  const again = await firstSquare('winter')
  expect(again.field.element.value).toBe('A fox')

  await again.cards.get('[data-testid="bingo-own-save"]').trigger('click')
  again.server.call('POST /challenges').answer({ id: 'own' })
  await flushPromises()
  expect((await firstSquare('winter')).field.element.value, 'the typed texts are forgotten once the card is created').toBe('Debut')
})

/** Replaces a card with a ready-made card, whose id is `newId`. */
async function chooseOtherCard(newId: string, card: Card) {
  const { server, cards } = await openCards('templates', card)
  await cards.get(`[data-testid="bingo-template-${card.template === 'season' ? 'classic' : 'season'}"]`).trigger('click')
  server.call('POST /challenges').answer({ id: newId })
  await flushPromises()
}

test('a stopped custom card comes back with its books after several ready-made cards', async () => {
  await chooseOtherCard('season', { id: 'own', template: 'custom', label: 'A fox' })
  await chooseOtherCard('classic', { id: 'season', template: 'season', status: 'completed' })
  const { server, cards } = await openCards('custom', { id: 'classic' })
  const fields = cards.findAll('input')
  expect(fields.map(({ element }) => element.value)).toEqual(Array.from({ length: 25 }, () => 'A fox'))

  await fields[0]?.setValue('An owl')
  await cards.get('[data-testid="bingo-own-save"]').trigger('click')
  expect(server.call('POST /challenges').body, 'only unchanged squares keep their books').toMatchObject({ books: { 1: 'second' } })
})

test.each([
  ['full', { status: 'completed' }],
  ['past', { endsOn: addDays(today, -1) }],
])('the editor starts with the texts of the current card if the custom card before it was %s', async (state, card) => {
  await chooseOtherCard(`after ${state}`, { id: state, template: 'custom', label: 'A fox', ...card })
  const { cards } = await openCards('custom', { id: `after ${state}` })
  expect(cards.get('input').element.value).toBe('Debut')
})

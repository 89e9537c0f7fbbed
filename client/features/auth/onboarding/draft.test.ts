// @vitest-environment happy-dom
import { createPinia, setActivePinia } from 'pinia'
import { expect, test } from 'vitest'
import { fakeServer } from '@/testing/fakeServer'
import { useOnboardingStore } from './draft'

const usual = { genres: [], booksPerYear: 24, dailyMinutes: 20, reminderEnabled: true, reminderTime: '20:30' }

function draftFrom(stored: string) {
  localStorage.setItem('ruvo.onboarding', stored)
  setActivePinia(createPinia())
  return useOnboardingStore()
}

test.each([
  ['nothing legible', '{"booksPerYear": 3', usual],
  ['no answers', '[null]', usual],
  ['one answer', '{"booksPerYear": 30}', { ...usual, booksPerYear: 30 }],
  ['spoilt ones', '{"genres": "crime", "booksPerYear": "9", "dailyMinutes": null, "reminderEnabled": 1, "reminderTime": "25:00"}', usual],
  ['impossible ones', '{"genres": ["poetry", 7, "crime"], "booksPerYear": 0, "dailyMinutes": 9000}',
    { ...usual, genres: ['crime', 'poetry'], booksPerYear: 1, dailyMinutes: 180 }],
])('a device that holds %s', (_, stored, draft) => {
  expect(draftFrom(stored).draft).toEqual(draft)
})

test('answers stay on the device until the account has the last of them', async () => {
  const onboarding = draftFrom('{"booksPerYear": 30}')
  const server = fakeServer()
  const lost = onboarding.handIn()
  server.call('PUT /me/goals').cut()
  await expect(lost).rejects.toMatchObject({ code: 'offline' })
  expect(onboarding.isKept()).toBe(true)

  for (const isOutdated of [true, false]) {
    const sent = onboarding.handIn()
    if (isOutdated) onboarding.update({ booksPerYear: 31 })
    server.call('PUT /me/goals').answer()
    await sent
    expect(onboarding.isKept()).toBe(isOutdated)
  }
})

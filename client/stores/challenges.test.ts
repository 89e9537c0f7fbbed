// @vitest-environment happy-dom
import { flushPromises } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, test } from 'vitest'
import { fakeServer } from '@/testing/fakeServer'
import { dayKey } from '@/utils/dates/days'
import { useChallengesStore } from './challenges'
import { readerChanged } from './events'
import { useUiStore } from './ui'

const today = dayKey()
const listCall = `GET /challenges?today=${today}`

beforeEach(() => setActivePinia(createPinia()))

test('starting a challenge returns its id and reloads the list', async () => {
  const server = fakeServer({ [listCall]: { badgesEarned: 3 } })
  const challenges = useChallengesStore()
  const starting = challenges.start('bingo', 'season')
  // The marker is set before start first awaits, so it is visible while the POST is unanswered.
  expect(challenges.starting).toBe('bingo:season')
  const call = server.call('POST /challenges')
  expect(call.body).toMatchObject({ kind: 'bingo', year: Number(today.slice(0, 4)), today, config: { template: 'season' } })
  call.answer({ id: 'card' })
  expect(await starting).toBe('card')
  // The id is returned without waiting for the reload of the list, whose response still has to
  // arrive.
  await flushPromises()
  expect([challenges.starting, challenges.overview]).toEqual([null, { badgesEarned: 3 }])

  const refused = challenges.start('abc')
  server.call('POST /challenges').refuse('challenge_exists', 409)
  // The refusal is caught inside start, so the promise resolves to null, and the finally block
  // clears the marker.
  expect([await refused, challenges.starting]).toEqual([null, null])
  expect(useUiStore().toasts.map(({ key }) => key)).toEqual(['errors.challenge_exists'])
})

test('overlapping loads keep the response to the latest successful load', async () => {
  const server = fakeServer()
  const challenges = useChallengesStore()
  const loads = [challenges.load(), challenges.load(), challenges.load()]
  // The latest of the three loads fails first. No response has succeeded by then, so overview is
  // still null.
  server.calls[2]?.dropConnection()
  await loads[2]
  expect([challenges.failed, challenges.overview]).toEqual([true, null])
  server.calls[1]?.answer({ badgesEarned: 2 })
  await loads[1]
  // The oldest load is answered last. Its 1 must not replace the 2 of a later request, so
  // badgesEarned stays 2.
  server.calls[0]?.answer({ badgesEarned: 1 })
  await loads[0]
  expect([challenges.failed, challenges.overview]).toEqual([false, { badgesEarned: 2 }])

  await readerChanged.trigger()
  expect(challenges.overview).toBeNull()
})

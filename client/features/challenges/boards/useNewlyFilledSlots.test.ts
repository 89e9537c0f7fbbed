/*
 * Follows one board through a first visit, a change while it is open and a later return. The steps
 * build on each other, because the placements last seen are remembered outside the composable.
 */
import { expect, test } from 'vitest'
import { effectScope, nextTick, shallowRef } from 'vue'
import { addDays } from '@contract/days'
import type { Challenge } from '@contract/records'
import { dayKey } from '@/utils/dates/days'
import { useNewlyFilledSlots } from './useNewlyFilledSlots'

const today = dayKey()
/**
 * The id is the same for all boards, so each look is compared with the one before.
 */
const board = (places: Record<string, [book: string, finishedOn: string] | null>) => ({
  id: 'board',
  slots: Object.entries(places).map(([key, filling]) =>
    ({ key, book: filling && { userBookId: filling[0], finishedOn: filling[1] } })),
}) as Challenge

function look(challenge: Challenge) {
  const shown = shallowRef(challenge)
  // The scope replaces a component: stopping it ends the watcher, as leaving the page would.
  const scope = effectScope()
  const arrivals = scope.run(() => useNewlyFilledSlots(() => shown.value)) as ReturnType<typeof useNewlyFilledSlots>
  return { shown, arrivals: () => [...arrivals.value], leave: () => scope.stop() }
}

test('a new book on a board is animated only the first time that the reader sees it there', async () => {
  const old = addDays(today, -3)
  const first = look(board({ A: ['alice', old], B: ['beloved', today], C: null }))
  expect(first.arrivals()).toEqual(['B'])
  first.shown.value = board({ A: ['alice', old], B: null, C: ['beloved', today] })
  await nextTick()
  expect(first.arrivals(), 'moved by hand').toEqual(['C'])
  first.leave()

  // `bartleby` was finished three days ago, yet it counts as new, because the date matters only on
  // a first visit.
  const second = look(board({ A: ['alice', old], B: ['bartleby', old], C: ['beloved', today] }))
  expect(second.arrivals()).toEqual(['B'])
  second.leave()
})

// @vitest-environment happy-dom
import { flushPromises } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, test, vi } from 'vitest'
import { effectScope, nextTick, ref } from 'vue'
import type { CompareSide, StatsComparison } from '@contract/records'
import { useDayCompare } from '@/components/composables/useDayCompare'
import { loadFallbackTexts, translator } from '@/i18n'
import { refetchNeeded } from '@/stores/events'
import { useUiStore } from '@/stores/ui'
import { fakeServer } from '@/testing/fakeServer'
import { dayKey } from '@/utils/dates/days'
import { useCurrentTime } from '@/utils/dates/useCurrentTime'
import { statsUrls } from './statsUrls'
import { useStatsCompare } from './useStatsCompare'
import { useStatsFormat } from './useStatsFormat'
import { useStatsLoader } from './useStatsLoader'

// A new store for each test keeps toasts and the online state of one test out of the next.
beforeEach(() => setActivePinia(createPinia()))

test('shows the month that was chosen last, even if the response for another month arrives later', async () => {
  const server = fakeServer()
  const path = ref('/stats/march')
  // The composable runs outside a component here, so the scope owns its effects and can stop them
  // at the end.
  const scope = effectScope()
  const { data, error } = scope.run(() => useStatsLoader(path)) as ReturnType<typeof useStatsLoader>
  // The path changes while the request for March is still open. April is then answered first, so
  // the response for March is the late one.
  path.value = '/stats/april'
  await nextTick()
  server.call('GET /stats/april').answer('April')
  await flushPromises()
  server.call('GET /stats/march').answer('March')
  await flushPromises()
  expect(data.value).toBe('April')

  path.value = '/stats/march'
  await nextTick()
  // March appears before the new request has been answered, so the late response was kept,
  // although it wasn't shown at the time.
  expect(data.value).toBe('March')
  server.call('GET /stats/march').refuse('not_found', 404)
  await flushPromises()
  // A refusal with 404 also removes the data that was already on the screen. It sets an error but
  // shows no toast, unlike the lost connection below.
  expect([data.value, error.value, useUiStore().toasts]).toEqual([null, 'notFound', []])

  path.value = '/stats/may'
  await nextTick()
  server.call('GET /stats/may').dropConnection()
  await flushPromises()
  expect([error.value, useUiStore().toasts.length]).toEqual(['failed', 1])

  // The path stays the same, so only the online state can cause the new request.
  useUiStore().online = true
  await nextTick()
  server.call('GET /stats/may').answer('May')
  await flushPromises()
  expect([data.value, error.value], 'retries as soon as the device is online').toEqual(['May', null])
  scope.stop()
})

test('updates the comparison of today with yesterday after reading and at midnight', async () => {
  // Months count from 0 in `Date`, so this is 9 March, ten minutes before midnight.
  vi.useFakeTimers({ now: new Date(2025, 2, 9, 23, 50) })
  const server = fakeServer()
  // The URL contains both the requested date and the current one. After midnight, 9 March
  // therefore needs a second rule, with 10 March as `today`.
  const tell = (today: string, date: string, minutes: number) => {
    server.rules[`GET /recap?date=${date}&today=${today}`] = { date, from: null, minutes, pages: 0, sessions: 1 }
  }
  tell('2025-03-09', '2025-03-09', 10)
  tell('2025-03-09', '2025-03-08', 30)
  const scope = effectScope()
  const { rows } = scope.run(() => {
    const now = useCurrentTime()
    // The last callback makes the test fail if it is ever called.
    return useDayCompare(() => dayKey(now.value), 'yesterday', () => expect.unreachable())
  }) as ReturnType<typeof useDayCompare>
  // Even with 0 milliseconds, the asynchronous variant lets pending promises continue, so the
  // responses can reach `rows` before they are read.
  const minutes = async (passed = 0) => {
    await vi.advanceTimersByTimeAsync(passed)
    return [rows.value[0]?.now, rows.value[0]?.then]
  }
  expect(await minutes()).toEqual(['10', '30'])

  tell('2025-03-09', '2025-03-09', 25)
  // Changing a rule doesn't tell the client anything. This trigger stands for the event that makes
  // it fetch again after reading.
  await refetchNeeded.trigger()
  expect(await minutes()).toEqual(['25', '30'])

  tell('2025-03-10', '2025-03-10', 0)
  tell('2025-03-10', '2025-03-09', 25)
  // Eleven minutes after 23:50 it is 00:01 on 10 March. The 25 minutes of 9 March move from today
  // to yesterday, and today starts at 0.
  expect(await minutes(11 * 60_000)).toEqual(['0', '25'])
  scope.stop()
  vi.useRealTimers()
})

test('formats figures, genres and dates in the chosen language', async () => {
  await loadFallbackTexts()
  const { num, genre, monthTitle, monthShort, monthInitials, period, word, list } = useStatsFormat()
  // The second argument of `num` sets the number of decimals. Small numbers are written as words,
  // but 13 stays in digits.
  expect([num(1234), num(4, 1), word(3), word(13)]).toEqual(['1,234', '4.0', 'three', '13'])
  // A genre without a translation is shown by its key.
  expect([genre('scifi'), genre('other'), genre('unheard_of')]).toEqual(['Science fiction', 'Other', 'unheard_of'])
  // The year appears once if both dates share it, and twice if the period crosses into a new year.
  // Spaces within a date are non-breaking, so a line can't end between a day and its month.
  expect(period('2025-03-01', '2025-04-02')).toBe('1\u00A0Mar – 2\u00A0Apr\u00A02025')
  expect(period('2024-12-31', '2025-01-02')).toBe('31\u00A0Dec\u00A02024 – 2\u00A0Jan\u00A02025')

  // The functions were obtained before this change, so they must look up the language on each
  // call.
  await translator.setLocale('pt')
  expect([monthTitle('2025-03'), monthShort(3), monthInitials.value.join('')]).toEqual(['Março de 2025', 'mar', 'JFMAMJJASOND'])
  expect(list(['A', 'B', 'C'])).toBe('A, B e C')
  // The translator is shared by the tests in this module, and the next one expects English texts.
  await translator.setLocale('en')
})

test('describes the differences between the reader\'s year and that of a friend', async () => {
  await loadFallbackTexts()
  const year = {
    kind: 'year', year: 2025, perMonth: [2, 1], totals: { books: 12, pages: 4200, hours: 80, avgRating: 4.3 },
  } as CompareSide
  // This side has only one month and no hours, to test how missing values are shown.
  const friend = {
    kind: 'friend', year: 2025, perMonth: [3], user: { displayName: 'Mara' },
    totals: { books: 12, pages: 5300, hours: null, avgRating: 4.1 },
  } as CompareSide
  // Starts as null, as it is before the data has loaded. The results must be usable then, and must
  // follow when the value is set later.
  const comparison = ref<StatsComparison | null>(null)
  const { title, cards, months, running, biggest } = useStatsCompare(comparison)
  expect([title.value, cards.value, biggest.value]).toEqual(['', [], 'No difference in genres'])

  comparison.value = {
    a: year, b: friend, genres: [], biggest: { genre: 'fantasy', a: 10, b: 35 }, runningMonth: 3,
  }
  expect(title.value).toBe('2025 and Mara')
  // Equal totals give "same". Missing hours give a dash and no difference at all, rather than a
  // difference of 80. The others compare the first side with the second: 4,200 - 5,300 gives
  // "1,100 fewer".
  expect(cards.value.map(({ value, was, diff }) => [value, was, diff])).toEqual([
    ['12', 'vs 12', 'same'], ['4,200', 'vs 5,300', '1,100 fewer'], ['80', 'vs —', ''], ['4.3 ★', 'vs 4.1 ★', '0.2 higher'],
  ])
  // The friend has no value for February, so it counts as 0 there.
  expect(months.value?.slice(0, 2)).toEqual([{ label: 'J', a: 2, b: 3 }, { label: 'F', a: 1, b: 0 }])
  // The 25% is the difference between the two shares, 35 - 10, and not a ratio between them.
  expect([running.value, biggest.value]).toEqual(['March is still running', 'You read 25% less fantasy than Mara'])
})

test('the request for a month contains the reader\'s local date', () => {
  // The formats are joined into one parameter, and their comma is encoded as `%2C`.
  expect(statsUrls.month('2025-03', { genre: 'scifi', formats: ['ebook', 'audio'] }))
    .toBe(`/stats/month?month=2025-03&today=${dayKey()}&genre=scifi&formats=ebook%2Caudio`)
  // An empty filter adds no question mark, and this path contains no date.
  expect(statsUrls.all({})).toBe('/stats/all')
})

/*
 * Replays reading sessions across midnights and time zones, and checks on which local days their
 * minutes are counted. The helper sets the `TZ` variable and passes explicit times to the session
 * functions, so the tests need no fake clock. The zone that is set when a function runs decides
 * which day it sees, so the order of the calls matters.
 */
import { afterEach, expect, test, vi } from 'vitest'
import type { Day } from '@contract/records'
import { daysRead, newSessionState, pauseSession, resumeSession, stopSession } from './readingSession'
import { sessionMsToday } from './sessionDays'

type TimeZone = 'Europe/Amsterdam' | 'America/New_York' | 'America/Havana'
/** Start and end of a stretch of reading, in local time. */
type Stretch = [from: string, to: string, timeZone?: TimeZone]

afterEach(() => { vi.unstubAllEnvs() })

/** Builds a session with pauses between its stretches. It is stopped at the end of the last one, or at `stoppedAt`. */
function readFor(stretches: readonly Stretch[], stoppedAt?: string) {
  // Holds the time of the latest `at` call, which is the end of the last stretch after the loop.
  let now = 0
  const at = (time: string, timeZone: TimeZone = 'Europe/Amsterdam') => {
    // Must come before the date is parsed, because a time without an offset is read as local time.
    vi.stubEnv('TZ', timeZone)
    return now = new Date(time).getTime()
  }
  const [[begin, , timeZone]] = stretches as [Stretch]
  let state = newSessionState({ readerId: 'mara', userBookId: 'emma', startPage: 12 }, at(begin, timeZone))
  for (const [from, to, timeZone] of stretches) {
    state = pauseSession(resumeSession(state, at(from, timeZone)), at(to, timeZone))
  }
  // Must be calculated before `at(stoppedAt)` moves `now` on.
  const minutesToday = sessionMsToday(state, now) / 60_000
  return { minutesToday, stopped: stopSession(state, stoppedAt ? at(stoppedAt) : now) }
}

// On the flight west, 30 minutes fall on 8 March in Amsterdam, but the session ends on 7 March in
// New York, so they join the 20 minutes there. In Havana, the clock jumps from midnight to 01:00,
// so 23:30 to 01:20 is 50 minutes and not 110.
test.for<[string, Stretch[], Record<Day, number>]>([
  ['over midnight', [['2025-03-07T23:35', '2025-03-08T00:45']], { '2025-03-07': 25, '2025-03-08': 45 }],
  ['with a pause until the morning', [['2025-03-07T22:00', '2025-03-07T22:25'], ['2025-03-08T07:00', '2025-03-08T07:10']],
    { '2025-03-07': 25, '2025-03-08': 10 }],
  ['with a pause for each night', [['2025-03-07T22:00', '2025-03-07T22:25'], ['2025-03-08T22:00', '2025-03-08T22:20'], ['2025-03-09T22:00', '2025-03-09T22:10']],
    { '2025-03-07': 25, '2025-03-08': 20, '2025-03-09': 10 }],
  ['after a flight west, to where it is still the day before', [['2025-03-08T00:10', '2025-03-08T00:40'], ['2025-03-07T20:00', '2025-03-07T20:20', 'America/New_York']],
    { '2025-03-07': 50 }],
  ['over midnight in two time zones', [['2025-03-07T23:30', '2025-03-08T00:30'], ['2025-03-07T23:30', '2025-03-08T00:15', 'America/New_York']],
    { '2025-03-07': 60, '2025-03-08': 45 }],
  ['after a flight east that skips the night', [['2025-03-07T22:00', '2025-03-07T22:30', 'America/New_York'], ['2025-03-08T11:00', '2025-03-08T11:20']],
    { '2025-03-07': 30, '2025-03-08': 20 }],
  ['over a midnight that summer time skips', [['2025-03-08T23:30', '2025-03-09T01:20', 'America/Havana']],
    { '2025-03-08': 30, '2025-03-09': 20 }],
])('assigns minutes to the day on which they were read: %s', ([, stretches, minutes]) => {
  const { minutesToday, stopped } = readFor(stretches)
  const days = daysRead(stopped).map(({ localDate, durationS }): [Day, number] => [localDate, durationS / 60])
  expect(Object.fromEntries(days)).toEqual(minutes)
  expect(minutesToday, 'the timer shows the minutes of the last day').toBe(days[0]?.[1])
})

test('assigns a session to the evening if it was paused then and stopped in the morning', () => {
  const { stopped } = readFor([['2025-03-07T22:00', '2025-03-07T22:25']], '2025-03-08T07:00')
  expect(daysRead(stopped)).toEqual([{ localDate: '2025-03-07', durationS: 25 * 60 }])
  // By the morning, today is 8 March, for which the session has no time.
  expect(sessionMsToday(stopped, new Date('2025-03-08T07:00').getTime())).toBe(0)
})

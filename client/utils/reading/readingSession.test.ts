/*
 * Follows sessions through start, pause, resume and stop to the record that is saved. Each step
 * returns a state that the next one takes, and the times are passed in, so nothing waits for a
 * real clock.
 */
import { expect, test } from 'vitest'
import { randomUuid } from '../randomUuid'
import {
  formatDuration, newSessionState, pauseSession, resumeSession, sessionElapsedMs, sessionGoalFraction, sessionRecord,
  stopSession, withMinutesRead,
} from './readingSession'

const minutes = (n: number) => n * 60_000

test('saves the running time of a session and the day on which it ended', () => {
  // Local time, since the saved day is a local date. The session starts 30 minutes before
  // midnight.
  const startedAt = new Date(2025, 2, 7, 23, 30).getTime()
  const session = newSessionState({ readerId: 'mara', userBookId: 'emma', startPage: 12 }, startedAt)
  const paused = pauseSession(session, startedAt + minutes(10))
  const resumed = resumeSession(paused, startedAt + minutes(20))
  expect(sessionElapsedMs(paused, startedAt + minutes(15))).toBe(minutes(10))
  // This time lies before the timer was resumed. The negative difference counts as 0, so the 10
  // minutes from before the pause remain.
  expect(sessionElapsedMs(resumed, startedAt + minutes(10)), 'setting the clock back doesn\'t reduce the elapsed time').toBe(minutes(10))

  const stopped = stopSession(resumed, startedAt + minutes(28))
  // `toBe` requires the same object, so the session id and the end can't change on a second call.
  expect(stopSession(stopped, startedAt + minutes(90)), 'a stopped session can\'t be stopped again').toBe(stopped)
  expect(resumeSession(stopped)).toBe(stopped)
  // 28 minutes less the 10-minute break are 18.
  expect(sessionRecord(stopped, 30)).toEqual({
    id: stopped.sessionId,
    userBookId: 'emma',
    startedAt: new Date(startedAt).toISOString(),
    durationS: 18 * 60,
    startPage: 12,
    endPage: 30,
    localDate: '2025-03-07',
  })

  // Paused at 23:58 and stopped at 09:30, the session ends at the pause. The night adds no time
  // and doesn't move it to 8 March.
  const stoppedNextMorning = stopSession(pauseSession(resumed, startedAt + minutes(28)), startedAt + minutes(600))
  expect(sessionRecord(stoppedNextMorning, 30)).toMatchObject({ durationS: 18 * 60, localDate: '2025-03-07' })
})

test('assigns the confirmed minutes of a forgotten timer to the day on which they were read', () => {
  const startedAt = new Date(2025, 2, 7, 20).getTime()
  const session = newSessionState({ readerId: 'mara', userBookId: 'emma', startPage: 12 }, startedAt)
  // Reading resumes at 22:30, so the first day holds 10 + 90 = 100 minutes.
  const resumed = resumeSession(pauseSession(session, startedAt + minutes(10)), startedAt + minutes(150))
  const forgotten = stopSession(resumed, new Date(2025, 2, 8, 7).getTime())
  const dayOf = (read: number) => sessionRecord(withMinutesRead(forgotten, read), 30).localDate
  // Confirmed minutes fill the earlier day first. The 101st is the first to fall on 8 March.
  expect([25, 100, 101].map(dayOf)).toEqual(['2025-03-07', '2025-03-07', '2025-03-08'])
})

test('creates unique ids in the UUID format', () => {
  expect(randomUuid()).toMatch(/^[0-9a-f]{8}-[0-9a-f]{4}-4[0-9a-f]{3}-[89ab][0-9a-f]{3}-[0-9a-f]{12}$/)
  expect(randomUuid()).not.toBe(randomUuid())
})

// Part seconds are cut off, not rounded up, and hours have no leading zero.
test.for([[59_999, '00:59'], [3_599_000, '59:59'], [3_600_000, '1:00:00'], [36_125_000, '10:02:05']] as const)(
  'formats %i ms as %s', ([ms, text]) => expect(formatDuration(ms)).toBe(text),
)

// 5 + 15 minutes reach the goal of 20. A goal of 0 counts as reached, which avoids dividing by
// zero.
test.for([[5, 15, 20, 1], [5, 0, 20, 0.25], [0, 0, 0, 1]] as const)(
  'compares %i minutes of a session, plus %i minutes read earlier today, with a goal of %i', ([elapsed, today, goal, fraction]) => {
    expect(sessionGoalFraction(minutes(elapsed), today, goal)).toBe(fraction)
  },
)

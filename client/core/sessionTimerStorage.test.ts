// @vitest-environment happy-dom
import { expect, test } from 'vitest'
import { newSessionState, pauseSession, stopSession } from '@/utils/reading/readingSession'
import { runningSessions, saveSessionState } from './sessionTimerStorage'

test('finds only the reader\'s own running sessions, latest first', () => {
  const startSession = (userBookId: string, now: number, readerId = 'mara') =>
    newSessionState({ readerId, userBookId, startPage: 1 }, now)
  // Only the first two qualify: `dracula` is paused, `oz` is stopped, and `dorian` belongs to
  // another reader although it started last.
  const sessions = [
    startSession('emma', 1000), startSession('persuasion', 2000), pauseSession(startSession('dracula', 3000)), stopSession(startSession('oz', 4000)),
    startSession('dorian', 5000, 'jonas'),
  ]
  // Saved with the oldest first, so the reversed result below comes from sorting by start, 2000
  // before 1000.
  for (const session of sessions) saveSessionState(session, session.userBookId)

  expect(runningSessions('mara').map(({ userBookId }) => userBookId)).toEqual(['persuasion', 'emma'])
})

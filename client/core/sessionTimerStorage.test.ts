// @vitest-environment happy-dom
import { expect, test } from 'vitest'
import { newSessionState, pauseSession, stopSession } from '@/utils/reading/readingSession'
import { findRunningSession, saveSessionState } from './sessionTimerStorage'

test('of the reader\'s own sessions, the one that runs since last is found', () => {
  const begin = (userBookId: string, now: number, readerId = 'mara') =>
    newSessionState({ readerId, userBookId, startPage: 1 }, now)
  const sessions = [
    begin('emma', 1000), begin('persuasion', 2000), pauseSession(begin('dracula', 3000)), stopSession(begin('oz', 4000)),
    begin('dorian', 5000, 'jonas'),
  ]
  for (const session of sessions) saveSessionState(session, session.userBookId)

  expect(findRunningSession('mara')?.userBookId).toBe('persuasion')
  expect(findRunningSession('lena')).toBeNull()
})

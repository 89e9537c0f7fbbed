// @vitest-environment happy-dom
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, test } from 'vitest'
import type { CurrentUser } from '@contract/records'
import { loadSessionState, runningSessions } from '@/core/sessionTimerStorage'
import { useOnboardingStore } from '@/features/auth/onboarding/draft'
import { findTypedTexts } from '@/features/challenges/bingo/typedTexts'
import { useAuthStore } from '@/stores/auth'
import { useLibraryStore } from '@/stores/library'
import { useOutgoingMessagesStore } from '@/stores/outgoingMessages'
import { findUnsentReview } from '@/stores/review/unsentReview'
import { fakeServer } from '@/testing/fakeServer'
import { sessionElapsedMs } from '@/utils/reading/readingSession'
import { timeByDay } from '@/utils/reading/sessionDays'

// Literal copies of what released versions have stored on devices. An update must still read them, so never adapt them
// to the code: a renamed field would lose what readers have read or written.
const storedData = {
  'ruvo.session.emma': '{"readerId":"mara","userBookId":"emma","startedAt":"2026-12-28T19:00:00.000Z","accumulatedMs":600000,"runningSince":1798485600000,"startPage":10,"stoppedAt":null,"byDay":{"2026-12-28":600000}}',
  'ruvo.session.dracula': '{"readerId":"mara","userBookId":"dracula","startedAt":"2026-12-28T19:00:00.000Z","accumulatedMs":600000,"runningSince":null,"startPage":10,"stoppedAt":null,"byDay":{"2026-12-28":600000},"pausedAt":1798485000000}',
  'ruvo.saves': '1',
  'ruvo.unsent.faf2f13e': '{"readerId":"mara","reading":{"id":"faf2f13e","userBookId":"walden","startedAt":"2026-12-28T19:00:00.000Z","durationS":900,"startPage":10,"endPage":42,"localDate":"2026-12-28","save":1}}',
  'ruvo.unsent.39ec890b': '{"readerId":"mara","reading":{"id":"39ec890b","userBookId":"faust","page":77,"minutes":15,"localDate":"2026-12-28","at":"2026-12-28T20:00:00.000Z"}}',
  'ruvo.onboarding': '{"genres":["crime"],"booksPerYear":30,"dailyMinutes":25,"reminderEnabled":true,"reminderTime":"21:00","readerId":"mara","before":{"genres":[],"dailyMinutes":20,"reminderEnabled":false,"reminderTime":"20:30","booksPerYear":null}}',
  'ruvo.unsentWords.mara/r1/3': '{"place":{"readId":"r1","topic":3},"back":[{"id":"53699a85","body":"Hello!","earlier":0}],"own":"And"}',
  'ruvo.unsentBingo.mara': '{"0":"A fox","24":"An owl"}',
  'ruvo.unsentReview.mara/emma': '{"userBookId":"emma","draft":{"rating":4,"text":"Lovely"},"saved":null,"bookRating":4}',
}

// Storage is filled before the stores are created, so that a store reading it at that moment finds
// the data. It is refilled for each test because sending removes entries. The signed-in id is the
// readerId in the stored entries.
beforeEach(() => {
  localStorage.clear()
  for (const [key, value] of Object.entries(storedData)) localStorage.setItem(key, value)
  setActivePinia(createPinia())
  useAuthStore().me = { id: 'mara', settings: {} } as CurrentUser
})

// Both sessions began at 19:00 UTC and have ten minutes on record. Emma's timer resumed at 19:20,
// while Dracula's has no runningSince and stands still.
test('running and paused sessions of earlier versions keep their time', () => {
  const resumedAt = 1798485600000
  expect(runningSessions('mara').map(({ userBookId }) => userBookId)).toEqual(['emma'])
  // The stored 600,000 ms plus 60,000 ms since resuming make 660,000.
  expect(sessionElapsedMs(loadSessionState('emma', 'mara')!, resumedAt + 60_000)).toBe(660_000)
  // The paused time is already booked on its day, so no current time is needed.
  expect(timeByDay(loadSessionState('dracula', 'mara')!)).toEqual({ '2026-12-28': 600_000 })
})

// The two entries differ in shape: one is a timed session with durationS and endPage, the other
// has a page and minutes. Each goes to its own endpoint.
test('sends sessions and progress that earlier versions left unsent', async () => {
  const today = { date: '2026-12-28' }
  const server = fakeServer({
    'POST /sessions': { session: { id: 'faf2f13e' }, userBook: { id: 'walden' }, today },
    'POST /library/faust/progress': { userBook: { id: 'faust' }, today },
  })
  await useLibraryStore().sendUnsent('mara')
  // Compares just the listed fields, so the bodies may hold more, but the number and order of the
  // requests must match.
  expect(server.calls).toMatchObject([
    { name: 'POST /sessions', body: { id: 'faf2f13e', userBookId: 'walden', durationS: 900, endPage: 42, localDate: '2026-12-28' } },
    { name: 'POST /library/faust/progress', body: { page: 77, minutes: 15, localDate: '2026-12-28' } },
  ])
  // A confirmed entry must leave storage, or the next attempt would find it and send it again.
  expect(Object.keys(localStorage).filter(key => key.startsWith('ruvo.unsent.'))).toEqual([])
})

test('drafts and answers of earlier versions are restored', () => {
  expect(useOnboardingStore().hasUnsentAnswers).toBe(true)
  // The stored readerId and the earlier values under "before" aren't part of the draft.
  expect(useOnboardingStore().draft).toEqual({
    genres: ['crime'], booksPerYear: 30, dailyMinutes: 25, reminderEnabled: true, reminderTime: '21:00',
  })
  // A message that came back is put before what was being typed: "Hello!" and "And" are joined
  // with a space.
  expect(useOutgoingMessagesStore().draftOf({ readId: 'r1', topic: 3 })).toBe('Hello! And')
  expect(findUnsentReview('mara', 'emma')?.draft.text).toBe('Lovely')
  // JSON has the numeric keys as strings, but number keys in an object literal become strings too,
  // so they compare equal.
  expect(findTypedTexts('mara')).toEqual({ 0: 'A fox', 24: 'An owl' })
})

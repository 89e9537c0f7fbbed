// @vitest-environment happy-dom
import { createPinia, setActivePinia } from 'pinia'
import { beforeAll, expect, test } from 'vitest'
import { ref } from 'vue'
import type { Invitation, Recommendation, SocialOverview } from '@contract/records'
import { loadFallbackTexts } from '@/i18n'
import { useInbox } from './useInbox'

beforeAll(async () => {
  // The expected lines are English texts, so these must be loaded before an inbox is built.
  await loadFallbackTexts()
  setActivePinia(createPinia())
})

const from = { id: 'ines', username: 'ines', displayName: 'Inês' }
const book = { id: 'maias', title: 'Os Maias' }

/**
 * The casts allow partial records, so a test names only the fields it is about. Recommendations
 * get their index as id, which keeps their keys distinct.
 */
const inboxOf = (items: { invitations?: object[], recommendations?: object[] }) => useInbox(ref({
  invitations: (items.invitations ?? []).map(fields => ({ from, ...fields }) as Invitation),
  recommendations: (items.recommendations ?? []).map((fields, n) => ({ id: `${n}`, from, book, ...fields }) as Recommendation),
} as SocialOverview)).value

// The rows go through the branches of invitationLine: a club alone, a club with a book, and a
// buddy read, which names no club. The start day 2026-12-28 appears without its year.
test.each([
  [{ kind: 'club', clubName: 'Night Train', book: null }, 'Club · Night Train'],
  [{ kind: 'club', clubName: 'Night Train', book, startsOn: '2026-12-28' }, 'Night Train · Os Maias · starts 28 December'],
  [{ kind: 'buddy', book, startsOn: '2026-12-28' }, 'Buddy read · Os Maias · starts 28 December'],
  [{ kind: 'buddy', book, startsOn: null }, 'Buddy read · Os Maias · starts '],
])('the invitation %j has the text: %s', (invitation, line) => {
  expect(inboxOf({ invitations: [invitation] })).toMatchObject([{ heading: 'Inês invites you', line }])
})

test('only the two newest recommendations are shown, each with its suggested action', () => {
  // The match also checks the length of the array, so the third recommendation must be missing. An
  // empty message leaves just the title, without quotation marks.
  expect(inboxOf({
    recommendations: [{ message: 'Read it!', suggestBuddy: true }, { message: '', suggestBuddy: false }, { message: 'No' }],
  })).toMatchObject([
    { line: 'Os Maias · “Read it!”', yes: { text: 'Read together', to: '/buddy/start?book=maias&with=ines' } },
    { line: 'Os Maias', yes: { text: 'View', to: '/book/maias' } },
  ])
})

/*
 * Builds small clubs and compares the names on their progress bars, in order, with and without the
 * limit of three.
 */
import { beforeAll, expect, test } from 'vitest'
import type { Club } from '@contract/records'
import { loadFallbackTexts, translator } from '@/i18n'
import { hasMoreBars, progressBars } from './clubProgress'

beforeAll(loadFallbackTexts)

const member = (displayName: string, fraction: number | null, fields: object = {}) =>
  ({ person: { id: displayName, displayName }, status: 'joined', chapter: 1, fraction, ...fields })

const club = (...members: object[]) => ({
  members, current: { readers: [{ me: true, person: { id: 'Mara' } }] },
}) as unknown as Club

const names = (shown: Club, all: boolean) => progressBars(translator.t, shown, all).map(({ name }) => name)

test('shows only the three members with the most progress', () => {
  const five = club(
    member('Ana', 0.2), member('Bo', 0.9), member('Cy', 0.5), member('Mara', 0.1), member('Dee', 0.5),
    member('Eve', 1, { chapter: null }), member('Flo', 1, { status: 'invited' }),
  )
  // Eve has no chapter and Flo hasn't joined, so neither counts despite a fraction of 1. Cy and
  // Dee tie at 0.5 and keep their given order, as sorting is stable.
  expect([names(five, false), hasMoreBars(five)]).toEqual([['Bo', 'Cy', 'Dee'], true])
  expect(names(five, true)).toEqual(['You', 'Bo', 'Cy', 'Dee', 'Ana'])
  // A null fraction counts as 0, yet Mara is within the first three, so her bar leads.
  expect(names(club(member('Ana', 0.9), member('Mara', null)), false)).toEqual(['You', 'Ana'])
})

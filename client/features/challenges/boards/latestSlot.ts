import type { ChallengeSlot } from '@contract/records'

/** The place whose book was finished last, of equal ones the first. */
export const latestSlot = (slots: readonly ChallengeSlot[]): ChallengeSlot | undefined =>
  slots.filter(({ book }) => book)
    .toSorted((a, b) => (b.book?.finishedOn ?? '').localeCompare(a.book?.finishedOn ?? ''))[0]

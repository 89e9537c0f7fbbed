import type { ChallengeSlot } from '@contract/records'

/** Returns the slot whose book was finished last. */
export const latestSlot = (slots: readonly ChallengeSlot[]): ChallengeSlot | undefined =>
  slots.filter(({ book }) => book)
    .sort((a, b) => (b.book?.finishedOn ?? '').localeCompare(a.book?.finishedOn ?? ''))[0]

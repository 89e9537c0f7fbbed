import type { ReadCard } from '@contract/records'

export { defaultChapterCount, planEndDate, planWeeks } from '@contract/chapters'

/** Whether all have finished a buddy read, which then stays visible for its conversation. */
export const isFinishedTogether = ({ kind, finished, partners }: ReadCard): boolean =>
  kind === 'buddy' && finished && partners.length > 0

/** Whether the reader is the last one in a buddy read, and must choose between stopping and reading on alone. */
export function needsStopChoice({ kind, finished, stopped, readers, hasOpenInvitation }: ReadCard): boolean {
  return kind === 'buddy' && !finished && stopped.length > 0 && readers.every(({ me }) => me) && !hasOpenInvitation
}

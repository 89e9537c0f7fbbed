import type { GroupRead, ReadCard } from '@contract/records'

export { defaultChapterCount, planEndDate, planWeeks } from '@contract/chapters'

/** Whether all have finished a buddy read, which then stays visible for its conversation. */
export const isFinishedTogether = ({ kind, finished, partners }: ReadCard): boolean =>
  kind === 'buddy' && finished && partners.length > 0

/** Whether the reader is the last one in a buddy read, and must choose between stopping and reading on alone. */
export function needsStopChoice({ myStatus, card, members }: Pick<GroupRead, 'myStatus' | 'card' | 'members'>): boolean {
  return myStatus === 'joined'
    && card.kind === 'buddy'
    && !card.finished
    && card.stopped.length > 0
    && card.readers.every(reader => reader.me)
    && members.every(member => member.status !== 'invited')
}

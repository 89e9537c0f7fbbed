import type { GroupRead, ReadCard } from '@contract/records'

export { defaultChapterCount, planEndDate, planWeeks } from '@contract/chapters'

/** A buddy read that friends have finished: it stays on show for its talk alone. */
export const isFinishedTogether = ({ kind, finished, partners }: ReadCard): boolean =>
  kind === 'buddy' && finished && partners.length > 0

/** Whether the last reader of a buddy read has to choose: stop too, or read on alone. */
export function needsStopChoice({ myStatus, card, members }: Pick<GroupRead, 'myStatus' | 'card' | 'members'>): boolean {
  return myStatus === 'joined'
    && card.kind === 'buddy'
    && !card.finished
    && card.stopped.length > 0
    && card.readers.every(reader => reader.me)
    && members.every(member => member.status !== 'invited')
}

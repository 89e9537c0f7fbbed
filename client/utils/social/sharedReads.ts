import type { GroupRead } from '@contract/records'

export { defaultChapterCount, planEndDate, planWeeks } from '@contract/chapters'

/** Whether the last reader of a buddy read has to choose: stop too, or read on alone. */
export function needsStopChoice({ myStatus, card, members }: Pick<GroupRead, 'myStatus' | 'card' | 'members'>): boolean {
  return myStatus === 'joined'
    && card.kind === 'buddy'
    && !card.finished
    && card.stopped.length > 0
    && card.readers.every(reader => reader.me)
    && members.every(member => member.status !== 'invited')
}

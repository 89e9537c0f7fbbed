import type { BlockKey } from '@/utils/reading/homeBlocks'

/** What stands on the sheet of the home screen. Today's card holds the stamps, and the goals where there is no room. */
export type ShownBlock = Exclude<BlockKey, 'stamps'> | 'today'

interface Options {
  /** Whether the goals have a card of their own. */
  hasRoomForGoals: boolean
  /** Blocks that have nothing to show. */
  emptyBlocks: readonly ShownBlock[]
}

export function shownBlocks(visible: readonly BlockKey[], { hasRoomForGoals, emptyBlocks }: Options): ShownBlock[] {
  const blocks = visible.map((key): ShownBlock => {
    if (key === 'stamps') return 'today'
    return key === 'goals' && !hasRoomForGoals ? 'today' : key
  })
  return [...new Set(blocks)].filter(block => !emptyBlocks.includes(block))
}

import type { BlockKey } from '@/utils/reading/homeBlocks'

/** A block as shown on home. The "today" card contains the stamps, and the goals if they have no card of their own. */
export type ShownBlock = Exclude<BlockKey, 'stamps'> | 'today'

interface Options {
  /** Whether the screen has room for a separate card with the goals. */
  hasRoomForGoals: boolean
  /** Blocks without content. */
  emptyBlocks: readonly ShownBlock[]
}

export function shownBlocks(visible: readonly BlockKey[], { hasRoomForGoals, emptyBlocks }: Options): ShownBlock[] {
  const blocks = visible.map((key): ShownBlock => {
    if (key === 'stamps') return 'today'
    return key === 'goals' && !hasRoomForGoals ? 'today' : key
  })
  return [...new Set(blocks)].filter(block => !emptyBlocks.includes(block))
}

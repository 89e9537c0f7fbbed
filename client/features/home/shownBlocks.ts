import type { BlockKey } from '@/utils/reading/homeBlocks'

/** What stands on the sheet of the home screen. Today's card holds the stamps, and the goals where there is no room. */
export type ShownBlock = Exclude<BlockKey, 'stamps'> | 'today'

interface Circumstances {
  /** Whether the goals have a card of their own. */
  roomForGoals: boolean
  /** Blocks that have nothing to show. */
  missing: readonly ShownBlock[]
}

export function shownBlocks(visible: readonly BlockKey[], { roomForGoals, missing }: Circumstances): ShownBlock[] {
  const blocks = visible.map(key => key === 'stamps' || (key === 'goals' && !roomForGoals) ? 'today' : key)
  return [...new Set(blocks)].filter(block => !missing.includes(block))
}

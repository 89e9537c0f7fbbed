import { centreX } from '@/components/share/cards/layout'
import type { Context } from '@/components/share/engine/canvas'
import { drawBookCover, type ShareCoverBook } from '@/components/share/engine/covers'

/** Rotation in degrees, and vertical offset in design units, of the five covers in a fan. */
const fanPositions = [
  { rotate: -14, drop: 16 }, { rotate: -7, drop: 4 }, { rotate: 0, drop: 0 }, { rotate: 7, drop: 4 },
  { rotate: 14, drop: 16 },
]

const coverOverlap = 17

/** Position of a cover in a fan. Two to four covers are spread over the whole fan, and a single one is upright. */
export function fanPosition(index: number, count: number) {
  const upright = { rotate: 0, drop: 0 }
  if (count <= 1) return upright
  return fanPositions[Math.round(index * (fanPositions.length - 1) / (count - 1))] ?? upright
}

/** Draws up to five covers as a fan in the centre. */
export async function drawCoverFan(ctx: Context, covers: readonly ShareCoverBook[], top: number, width = 68) {
  const shownCovers = covers.slice(0, fanPositions.length)
  const step = width - coverOverlap
  const left = centreX - ((shownCovers.length - 1) * step + width) / 2
  for (const [index, cover] of shownCovers.entries()) {
    const { rotate, drop } = fanPosition(index, shownCovers.length)
    await drawBookCover(ctx, cover, left + index * step, top + drop, width, { rotate, shadow: true })
  }
}

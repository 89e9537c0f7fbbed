import { centre } from '@/components/share/cards/layout'
import type { Context } from '@/components/share/engine/canvas'
import { drawBookCover, type ShareCoverBook } from '@/components/share/engine/covers'

/** The five places of a fan, in degrees and design units. */
const places = [
  { rotate: -14, drop: 16 }, { rotate: -7, drop: 4 }, { rotate: 0, drop: 0 }, { rotate: 7, drop: 4 },
  { rotate: 14, drop: 16 },
]

/** How far each cover lies under the next. */
const overlap = 17

/** Up to five covers like a hand of cards, in the middle of the picture. Fewer spread over the same fan. */
export async function drawCoverFan(ctx: Context, covers: readonly ShareCoverBook[], top: number, width = 68) {
  const held = covers.slice(0, places.length)
  const gaps = held.length - 1
  const step = width - overlap
  const left = centre - (gaps * step + width) / 2
  for (const [index, cover] of held.entries()) {
    const place = gaps ? places[Math.round(index * (places.length - 1) / gaps)] : undefined
    const { rotate, drop } = place ?? { rotate: 0, drop: 0 }
    await drawBookCover(ctx, cover, left + index * step, top + drop, width, { rotate, shadow: true })
  }
}

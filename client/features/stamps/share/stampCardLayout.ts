import type { Month } from '@contract/records'
import { shareFormats, type ShareFormat } from '@/components/share/engine/formats'
import { stampMonthGrid } from '@/utils/stamps/stampDays'

/** The paper card as it is designed; on a picture it is enlarged. */
export const cardWidth = 358
export const cardHeight = (weeks: number) => 148 + 46 * weeks

/** How many rows a month takes on its card. */
export const weekRowCount = (month: Month) => Math.ceil(stampMonthGrid(month).length / 7)

interface Box { x: number, y: number, w: number, h: number }

export interface StampCardLayout {
  width: number
  height: number
  /** A square. */
  logo: { x: number, y: number, side: number }
  /** How much larger the card is drawn than it is designed. */
  scale: number
  card: Box
  /** Where the figures stand, if there are any. */
  figures: Box | null
}

const side = 72
const logoSide = 64
const gap = 40
const figuresHeight = 120

/** Above and below: phones cover the edges of a story with their own buttons. */
const edges: Record<ShareFormat, { top: number, bottom: number }> = {
  story: { top: 220, bottom: 220 },
  post: { top: 64, bottom: 56 },
  square: { top: 64, bottom: 56 },
}

/** Everything in pixels of the picture. The card is as large as fits, and stands in the middle with its figures. */
export function stampCardLayout(format: ShareFormat, weeks: number, showFigures: boolean): StampCardLayout {
  const { width, height } = shareFormats[format]
  const { top, bottom } = edges[format]
  const bandTop = top + logoSide + gap
  const room = height - bandTop - bottom - (showFigures ? gap + figuresHeight : 0)

  const scale = Math.min((width - 2 * side) / cardWidth, room / cardHeight(weeks))
  const [w, h] = [scale * cardWidth, scale * cardHeight(weeks)]
  const card = { x: (width - w) / 2, y: bandTop + Math.max(0, (room - h) / 2), w, h }
  return {
    width,
    height,
    logo: { x: side, y: top, side: logoSide },
    scale,
    card,
    figures: showFigures ? { ...card, y: card.y + h + gap, h: figuresHeight } : null,
  }
}

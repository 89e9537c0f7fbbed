import type { Month } from '@contract/records'
import { shareFormats, type ShareFormat } from '@/components/share/engine/formats'
import { stampMonthGrid } from '@/utils/stamps/stampDays'

/** Size of the card in its own units. Shared pictures scale it up. */
export const cardWidth = 358
export const weekHeight = 46
export const cardHeight = (weeks: number) => 148 + weekHeight * weeks

export const weekRowCount = (month: Month) => Math.ceil(stampMonthGrid(month).length / 7)

interface Box { x: number, y: number, w: number, h: number }

export interface StampCardLayout {
  width: number
  height: number
  logo: { x: number, y: number, side: number }
  /** Pixels per unit of the card. */
  scale: number
  card: Box
  /** Area of the statistics, if they are shown. */
  stats: Box | null
}

const sideMargin = 72
const logoSide = 64
const gap = 40
const statsHeight = 120

/** Margins. Those of a story are large, because apps cover its edges with buttons. */
const margins: Record<ShareFormat, { top: number, bottom: number }> = {
  story: { top: 220, bottom: 220 },
  post: { top: 64, bottom: 56 },
  square: { top: 64, bottom: 56 },
}

/** Layout in pixels of the picture. The card is as large as possible, and is centred together with the statistics. */
export function stampCardLayout(format: ShareFormat, weeks: number, showStats: boolean): StampCardLayout {
  const { width, height } = shareFormats[format]
  const { top, bottom } = margins[format]
  const minCardTop = top + logoSide + gap
  const statsSpace = showStats ? gap + statsHeight : 0
  const maxCardWidth = width - 2 * sideMargin
  const maxCardHeight = height - minCardTop - bottom - statsSpace

  const scale = Math.min(maxCardWidth / cardWidth, maxCardHeight / cardHeight(weeks))
  const [w, h] = [scale * cardWidth, scale * cardHeight(weeks)]
  const unusedHeight = Math.max(0, maxCardHeight - h)
  const card = { x: (width - w) / 2, y: minCardTop + unusedHeight / 2, w, h }
  return {
    width,
    height,
    logo: { x: sideMargin, y: top, side: logoSide },
    scale,
    card,
    stats: showStats ? { ...card, y: card.y + h + gap, h: statsHeight } : null,
  }
}

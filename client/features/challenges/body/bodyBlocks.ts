import { centre } from '@/components/share/cards/layout'
import { hexToRgba } from '@/components/share/engine/canvas'
import { displayFont, textFont } from '@/components/share/engine/fonts'
import { fittingSize, measureTextWidth } from '@/components/share/engine/text'
import { bingoGrid } from './bingoGrid'
import { contentLeft, contentRight, contentWidth, drawText, strokeRing, type BlockContext, type CardBlock } from './blockContext'
import type { CardBody, RingBody } from './cardBody'
import { seasonHeader, taskList } from './seasonBlocks'
import { letterGrid, swatches } from './tiles'

/** Returns the progress of an unfinished challenge as blocks of a share image, from top to bottom. */
export function challengeBodyBlocks(body: CardBody, context: BlockContext): CardBlock[] {
  switch (body.kind) {
    case 'ring': return [ring(body, context), status(body.status, context)]
    case 'letters': return [countHeader(body, context), letterGrid(body.tiles, context), footer(body.footer, context)]
    case 'bingo': return [countHeader(body, context), bingoGrid(body, context), footer(body.footer, context)]
    case 'swatches': return [countHeader(body, context), swatches(body.tiles, context), footer(body.footer, context)]
    case 'season': return [seasonHeader(body, context), taskList(body.tasks, context), footer(body.footer, context)]
  }
}

function ring({ value, big, sub }: RingBody, { ctx, palette: { light, accent }, scale }: BlockContext): CardBlock {
  const outerRadius = 93 * scale
  const lineWidth = 15 * scale
  const radius = outerRadius - lineWidth / 2
  return {
    height: 2 * outerRadius,
    paint(top) {
      const middle = top + outerRadius
      strokeRing(ctx, centre, middle, radius, 1, { colour: hexToRgba(light, 0.16), lineWidth, round: true })
      if (value) strokeRing(ctx, centre, middle, radius, value, { colour: accent, lineWidth, round: true })
      drawText(ctx, big, centre, middle + 8 * scale, { font: displayFont(66 * scale), colour: light, align: 'center' })
      const innerWidthAtSub = 134 * scale
      const subFont = textFont(fittingSize(ctx, [sub], innerWidthAtSub, 18 * scale, textFont))
      drawText(ctx, sub, centre, middle + 34 * scale, { font: subFont, colour: accent, align: 'center' })
    },
  }
}

const status = (text: string, { ctx, palette, scale }: BlockContext): CardBlock => ({
  height: 20 * scale,
  paint: top => drawText(ctx, text, centre, top + 16 * scale, {
    font: textFont(19.5 * scale), colour: palette.accent, align: 'center',
  }),
})

const footer = (text: string, { ctx, palette, scale }: BlockContext): CardBlock => ({
  height: 18 * scale,
  paint: top => drawText(ctx, text, contentLeft, top + 15 * scale, {
    font: textFont(18 * scale), colour: palette.accent,
  }),
})

/** Draws the count and a note. A long note reduces the size of the count. */
function countHeader(
  { count, note }: { count: string, note: string }, { ctx, palette, scale }: BlockContext,
): CardBlock {
  return {
    height: 60 * scale,
    paint(top) {
      const baseline = top + 50 * scale
      const noteFont = textFont(18 * scale)
      const gap = 12
      const countWidth = contentWidth - measureTextWidth(ctx, note, noteFont) - gap
      drawText(ctx, note, contentRight, baseline, { font: noteFont, colour: palette.accent, align: 'right' })

      const largestSize = 60 * scale
      const reduction = Math.min(1, countWidth / measureTextWidth(ctx, count, displayFont(largestSize)))
      drawText(ctx, count, contentLeft, baseline, { font: displayFont(largestSize * reduction), colour: palette.light })
    },
  }
}

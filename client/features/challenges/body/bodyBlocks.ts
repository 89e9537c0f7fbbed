import { centre } from '@/components/share/cards/layout'
import { hexToRgba } from '@/components/share/engine/canvas'
import { displayFont, textFont } from '@/components/share/engine/fonts'
import { fittingSize } from '@/components/share/engine/text'
import { bingoGrid } from './bingoGrid'
import { left, right, strokeRing, width, drawText, type BlockContext, type CardBlock } from './blockContext'
import type { CardBody, RingBody } from './cardBody'
import { seasonHeader, taskList } from './seasonBlocks'
import { letterGrid, swatches } from './tiles'

/** Returns the progress of an unfinished challenge as blocks of a share image, from top to bottom. */
export function challengeBodyBlocks(body: CardBody, sheet: BlockContext): CardBlock[] {
  switch (body.kind) {
    case 'ring': return [ring(body, sheet), status(body.status, sheet)]
    case 'letters': return [countHeader(body, sheet), letterGrid(body.tiles, sheet), footer(body.footer, sheet)]
    case 'bingo': return [countHeader(body, sheet), bingoGrid(body, sheet), footer(body.footer, sheet)]
    case 'swatches': return [countHeader(body, sheet), swatches(body.tiles, sheet), footer(body.footer, sheet)]
    case 'season': return [seasonHeader(body, sheet), taskList(body.tasks, sheet), footer(body.footer, sheet)]
  }
}

function ring({ value, big, sub }: RingBody, { ctx, palette: { light, accent }, factor }: BlockContext): CardBlock {
  const radius = 93 * factor
  const line = 15 * factor
  return {
    height: 2 * radius,
    paint(top) {
      const middle = top + radius
      const arc = { line, round: true }
      strokeRing(ctx, centre, middle, radius - line / 2, 1, { ...arc, colour: hexToRgba(light, 0.16) })
      if (value) strokeRing(ctx, centre, middle, radius - line / 2, value, { ...arc, colour: accent })
      drawText(ctx, big, centre, middle + 8 * factor, { font: displayFont(66 * factor), colour: light, align: 'center' })
      // 134 is the inner width of the ring at this height.
      const subFont = textFont(fittingSize(ctx, [sub], 134 * factor, 18 * factor, textFont))
      drawText(ctx, sub, centre, middle + 34 * factor, { font: subFont, colour: accent, align: 'center' })
    },
  }
}

const status = (text: string, { ctx, palette, factor }: BlockContext): CardBlock => ({
  height: 20 * factor,
  paint: top => drawText(ctx, text, centre, top + 16 * factor, {
    font: textFont(19.5 * factor), colour: palette.accent, align: 'center',
  }),
})

const footer = (text: string, { ctx, palette, factor }: BlockContext): CardBlock => ({
  height: 18 * factor,
  paint: top => drawText(ctx, text, left, top + 15 * factor, { font: textFont(18 * factor), colour: palette.accent }),
})

/** Draws the count and a note. A long note reduces the size of the count. */
function countHeader(
  { count, note }: { count: string, note: string }, { ctx, palette, factor }: BlockContext,
): CardBlock {
  return {
    height: 60 * factor,
    paint(top) {
      const line = top + 50 * factor
      const noteFont = textFont(18 * factor)
      ctx.font = noteFont
      const room = width - ctx.measureText(note).width - 12
      drawText(ctx, note, right, line, { font: noteFont, colour: palette.accent, align: 'right' })

      const size = 60 * factor
      ctx.font = displayFont(size)
      const fitting = Math.min(1, room / ctx.measureText(count).width)
      drawText(ctx, count, left, line, { font: displayFont(size * fitting), colour: palette.light })
    },
  }
}

/*
 * Chooses the blocks that make up the body of a share image and draws the simpler ones itself. A
 * ring comes with a status line, and the other kinds have a header, a main part and a footer. Each
 * block states its height at once but draws only when `paint` receives its top edge, so a caller
 * can lay out the whole column first. Sizes are multiplied by the scale, while horizontal
 * positions come from the fixed content area.
 */
import { ringFraction } from '@/components/chart/ringFraction'
import { hexToRgba } from '@/components/share/engine/canvas'
import { displayFont, textFont } from '@/components/share/engine/fonts'
import { fittingFontSize, measureTextWidth } from '@/components/share/engine/text'
import { bingoGrid } from './bingoGrid'
import {
  cardCentreX, contentLeft, contentRight, contentWidth, drawText, strokeRing, type BlockContext, type CardBlock,
} from './blockContext'
import type { CardBody, Counted, RingBody } from './cardBody'
import { seasonHeader, taskList } from './seasonBlocks'
import { letterGrid, swatchGrid } from './tiles'

/** Returns the progress of an unfinished challenge as blocks of a share image, from top to bottom. */
export function challengeBodyBlocks(body: CardBody, context: BlockContext): CardBlock[] {
  // There is no default case, so with strict null checks TypeScript reports a new kind of body
  // that has no blocks yet.
  switch (body.kind) {
    case 'ring': return [progressRing(body, context), statusLine(body.status, context)]
    case 'letters': return [countHeader(body, context), letterGrid(body.tiles, context), footerLine(body.footer, context)]
    case 'bingo': return [countHeader(body, context), bingoGrid(body, context), footerLine(body.footer, context)]
    case 'swatches': return [countHeader(body, context), swatchGrid(body.tiles, context), footerLine(body.footer, context)]
    case 'season': return [seasonHeader(body, context), taskList(body.tasks, context), footerLine(body.footer, context)]
  }
}

function progressRing(
  { value, big: bookCount, sub: caption }: RingBody, { ctx, palette: { light, accent }, scale }: BlockContext,
): CardBlock {
  const outerRadius = 93 * scale
  const lineWidth = 15 * scale
  // A stroke is centred on its radius. At scale 1, a radius of 85.5 and a width of 15 put the
  // outer edge at 93, exactly half the block's height.
  const radius = outerRadius - lineWidth / 2
  return {
    height: 2 * outerRadius,
    paint(top) {
      const centreY = top + outerRadius
      const ringStyle = { lineWidth, lineCap: 'round' } as const
      strokeRing(ctx, cardCentreX, centreY, radius, { ...ringStyle, colour: hexToRgba(light, 0.16) })
      // Both null (no goal) and 0 leave just the faint ring.
      if (value) {
        const fraction = ringFraction(value, radius, lineWidth)
        strokeRing(ctx, cardCentreX, centreY, radius, { ...ringStyle, colour: accent, fraction })
      }

      const countFont = displayFont(66 * scale)
      drawText(ctx, bookCount, cardCentreX, centreY + 8 * scale, { font: countFont, colour: light, align: 'center' })
      // The hole narrows towards the caption. At scale 1 its radius is 78, so 34 below the centre
      // it is about 140 wide, and 134 leaves a small margin.
      const innerWidthAtCaption = 134 * scale
      const captionFont = textFont(fittingFontSize(ctx, [caption], innerWidthAtCaption, 18 * scale, textFont))
      drawText(ctx, caption, cardCentreX, centreY + 34 * scale, { font: captionFont, colour: accent, align: 'center' })
    },
  }
}

const statusLine = (text: string, { ctx, palette, scale }: BlockContext): CardBlock => ({
  height: 20 * scale,
  paint: top => drawText(ctx, text, cardCentreX, top + 16 * scale, {
    font: textFont(19.5 * scale), colour: palette.accent, align: 'center',
  }),
})

const footerLine = (text: string, { ctx, palette: { accent }, scale }: BlockContext): CardBlock => ({
  height: 18 * scale,
  paint: top => drawText(ctx, text, contentLeft, top + 15 * scale, { font: textFont(18 * scale), colour: accent }),
})

/** Draws the count and a note. A long note reduces the size of the count. */
function countHeader({ count: countText, note }: Counted, { ctx, palette, scale }: BlockContext): CardBlock {
  return {
    height: 60 * scale,
    paint(top) {
      const baselineY = top + 50 * scale
      const noteFont = textFont(18 * scale)
      const gap = 12
      // The note keeps its size, and the count gets what remains. If the note is 100 wide, that is
      // 312 - 100 - 12 = 200.
      const maxCountWidth = contentWidth - measureTextWidth(ctx, note, noteFont) - gap
      drawText(ctx, note, contentRight, baselineY, { font: noteFont, colour: palette.accent, align: 'right' })

      const maxFontSize = 60 * scale
      const countWidth = measureTextWidth(ctx, countText, displayFont(maxFontSize))
      // Text width grows in proportion to the font size, so one measurement is enough: a count 250
      // wide at size 60 gets 60 * 200 / 250 = 48. The limit of 1 stops short counts from growing.
      const fontSize = maxFontSize * Math.min(1, maxCountWidth / countWidth)
      drawText(ctx, countText, contentLeft, baselineY, { font: displayFont(fontSize), colour: palette.light })
    },
  }
}

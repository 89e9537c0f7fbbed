/*
 * Draws the two upper parts of a season's share image: a stamp with the progress beside it, and
 * below it one row per task. Both blocks know their height before painting, and both wait for an
 * SVG image before they draw anything. Changes of opacity and rotation are undone before the next
 * text is drawn. A finished task gets a filled disc with a check mark, an open one a ring that
 * shows its progress.
 */
import { badgeDiscColor } from '@/components/share/cards/badgeSvg'
import { ruleWidth } from '@/components/share/cards/layout'
import { fillDisc, hexToRgba, rotateAbout, svgToImage } from '@/components/share/engine/canvas'
import { displayFont, textFont } from '@/components/share/engine/fonts'
import { ellipsizeText } from '@/components/share/engine/text'
import { iconPaths } from '@/components/shell/iconPaths'
import { stampSvg } from '@/utils/stamps/stampSvg'
import { contentLeft, contentWidth, drawText, strokeRing, type BlockContext, type CardBlock } from './blockContext'
import type { SeasonBody } from './cardBody'

/** Draws the stamp of the season, which is faint until it is earned, and the progress beside it. */
export function seasonHeader(
  { count: countText, note, stamp, earned }: SeasonBody, { ctx, palette: { accent, light }, scale }: BlockContext,
): CardBlock {
  const outerRadius = 48 * scale
  return {
    height: 2 * outerRadius,
    async paint(top) {
      const stampImage = await svgToImage(stampSvg(stamp, { size: 200 }))
      const [stampX, stampY] = [contentLeft + outerRadius, top + outerRadius]
      // The radius is 0.75 smaller than the block's half height, so a rule up to 1.5 wide isn't
      // cut off or drawn over a neighbour.
      strokeRing(ctx, stampX, stampY, outerRadius - 0.75, { colour: hexToRgba(accent, 0.4), lineWidth: ruleWidth(ctx) })

      ctx.save()
      // The opacity and the rotation below apply to the disc and the stamp only. Without the
      // `restore` after them, the texts would be faint and tilted too.
      ctx.globalAlpha = earned ? 1 : 0.35
      fillDisc(ctx, stampX, stampY, 42 * scale, badgeDiscColor)
      rotateAbout(ctx, stampX, stampY, -8)
      const stampSize = 75 * scale
      ctx.drawImage(stampImage, stampX - stampSize / 2, stampY - stampSize / 2, stampSize, stampSize)
      ctx.restore()

      // At scale 1 the text starts at 24 + 96 + 18 = 138, just right of the stamp's ring.
      const textLeft = contentLeft + 2 * outerRadius + 18 * scale
      drawText(ctx, countText, textLeft, stampY + 6 * scale, { font: displayFont(51 * scale), colour: light })
      drawText(ctx, note, textLeft, stampY + 30 * scale, { font: textFont(16.5 * scale), colour: accent })
    },
  }
}

export function taskList(
  tasks: SeasonBody['tasks'], { ctx, palette: { from: darkColour, accent, light }, scale, keepFreeOfStars }: BlockContext,
): CardBlock {
  // Gaps lie only between rows, so four tasks at scale 1 need 4 * 30 + 3 * 12 = 156.
  const [rowHeight, rowGap] = [30 * scale, 12 * scale]

  function drawCheckedDisc(checkImage: HTMLImageElement, centreX: number, centreY: number) {
    const checkSize = 18 * scale
    fillDisc(ctx, centreX, centreY, rowHeight / 2, accent)
    ctx.drawImage(checkImage, centreX - checkSize / 2, centreY - checkSize / 2, checkSize, checkSize)
  }

  function drawProgressRing(fraction: number, centreX: number, centreY: number) {
    const [radius, lineWidth] = [12 * scale, 3.75 * scale]
    strokeRing(ctx, centreX, centreY, radius, { colour: hexToRgba(light, 0.25), lineWidth })
    // At 0 only the faint ring is drawn. `strokeRing` limits fractions above 1 to a full turn.
    if (fraction > 0) strokeRing(ctx, centreX, centreY, radius, { colour: accent, lineWidth, fraction })
  }

  function drawTaskText(text: string, centreY: number, alpha: number) {
    // This is the width of the icon, 30, plus a gap of 12.
    const indent = 42 * scale
    const font = textFont(17.25 * scale)
    // `ellipsizeText` isn't given a font, so the context must already have the one that the text
    // is drawn with.
    ctx.font = font
    const fittedText = ellipsizeText(ctx, text, contentWidth - indent)
    drawText(ctx, fittedText, contentLeft + indent, centreY, { font, colour: light, alpha, baseline: 'middle' })
  }

  return {
    height: tasks.length * rowHeight + (tasks.length - 1) * rowGap,
    async paint(top) {
      // All rows share one image, loaded before the loop so that the rows are drawn without a
      // pause.
      const checkImage = await svgToImage(checkSvg(darkColour))
      tasks.forEach(({ text, fraction, done }, row) => {
        const rowTop = top + row * (rowHeight + rowGap)
        const [iconX, centreY] = [contentLeft + rowHeight / 2, rowTop + rowHeight / 2]
        // Only the icon's square is kept free, not the text beside it.
        keepFreeOfStars(contentLeft, rowTop, rowHeight, rowHeight)
        if (done) drawCheckedDisc(checkImage, iconX, centreY)
        else drawProgressRing(fraction, iconX, centreY)
        const textAlpha = done ? 1 : 0.8
        drawTaskText(text, centreY, textAlpha)
      })
    },
  }
}

/**
 * An SVG that is loaded as an image can't take colours from the page, so the colour is written
 * into it. It is rendered at 96 pixels, well above the size of 18 units at which it is drawn, to
 * stay sharp.
 */
const checkSvg = (colour: string) =>
  `<svg xmlns="http://www.w3.org/2000/svg" width="96" height="96" viewBox="0 0 24 24" fill="none" stroke="${colour}" `
  + `stroke-width="2.6" stroke-linecap="round" stroke-linejoin="round">${iconPaths.check}</svg>`

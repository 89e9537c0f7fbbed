import { badgeDiscColor } from '@/components/share/cards/badgeSvg'
import { ruleWidth } from '@/components/share/cards/layout'
import { fillDisc, hexToRgba, rotateAbout, svgToImage } from '@/components/share/engine/canvas'
import { displayFont, textFont } from '@/components/share/engine/fonts'
import { ellipsizeText } from '@/components/share/engine/text'
import { iconPaths } from '@/components/shell/iconPaths'
import { stampSvg } from '@/utils/stamps/stampSvg'
import { contentLeft, contentWidth, drawText, strokeRing, type BlockContext, type CardBlock } from './blockContext'
import type { SeasonBody } from './cardBody'

/** Draws the stamp of the season with the count. It is faint until it is earned. */
export function seasonHeader(
  { count, note, stamp, earned }: SeasonBody, { ctx, palette: { accent, light }, scale }: BlockContext,
): CardBlock {
  const radius = 48 * scale
  return {
    height: 2 * radius,
    async paint(top) {
      const stampImage = await svgToImage(stampSvg(stamp, { size: 200 }))
      const [x, y] = [contentLeft + radius, top + radius]
      strokeRing(ctx, x, y, radius - 0.75, 1, { colour: hexToRgba(accent, 0.4), lineWidth: ruleWidth(ctx) })

      ctx.save()
      ctx.globalAlpha = earned ? 1 : 0.35
      fillDisc(ctx, x, y, 42 * scale, badgeDiscColor)
      rotateAbout(ctx, x, y, -8)
      const stampSize = 75 * scale
      ctx.drawImage(stampImage, x - stampSize / 2, y - stampSize / 2, stampSize, stampSize)
      ctx.restore()

      const textLeft = contentLeft + 2 * radius + 18 * scale
      drawText(ctx, count, textLeft, y + 6 * scale, { font: displayFont(51 * scale), colour: light })
      drawText(ctx, note, textLeft, y + 30 * scale, { font: textFont(16.5 * scale), colour: accent })
    },
  }
}

export function taskList(
  tasks: SeasonBody['tasks'], { ctx, palette: { from, accent, light }, scale, keepFree }: BlockContext,
): CardBlock {
  const [rowHeight, rowGap] = [30 * scale, 12 * scale]

  function drawCheckedDisc(checkImage: HTMLImageElement, x: number, y: number) {
    const checkSize = 18 * scale
    fillDisc(ctx, x, y, rowHeight / 2, accent)
    ctx.drawImage(checkImage, x - checkSize / 2, y - checkSize / 2, checkSize, checkSize)
  }

  function drawProgressRing(fraction: number, x: number, y: number) {
    const [radius, lineWidth] = [12 * scale, 3.75 * scale]
    strokeRing(ctx, x, y, radius, 1, { colour: hexToRgba(light, 0.25), lineWidth })
    if (fraction > 0) strokeRing(ctx, x, y, radius, fraction, { colour: accent, lineWidth })
  }

  function drawTaskText(text: string, isDone: boolean, y: number) {
    const indent = 42 * scale
    const font = textFont(17.25 * scale)
    ctx.font = font
    const fittedText = ellipsizeText(ctx, text, contentWidth - indent)
    drawText(ctx, fittedText, contentLeft + indent, y, { font, colour: light, alpha: isDone ? 1 : 0.8, middle: true })
  }

  return {
    height: tasks.length * rowHeight + (tasks.length - 1) * rowGap,
    async paint(top) {
      const checkImage = await svgToImage(checkSvg(from))
      tasks.forEach(({ text, fraction, done }, row) => {
        const x = contentLeft + rowHeight / 2
        const y = top + row * (rowHeight + rowGap) + rowHeight / 2
        keepFree(x - rowHeight / 2, y - rowHeight / 2, rowHeight, rowHeight)
        if (done) drawCheckedDisc(checkImage, x, y)
        else drawProgressRing(fraction, x, y)
        drawTaskText(text, done, y)
      })
    },
  }
}

const checkSvg = (colour: string) =>
  `<svg xmlns="http://www.w3.org/2000/svg" width="96" height="96" viewBox="0 0 24 24" fill="none" stroke="${colour}" `
  + `stroke-width="2.6" stroke-linecap="round" stroke-linejoin="round">${iconPaths.check}</svg>`

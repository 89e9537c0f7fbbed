import { badgeDiscColor } from '@/components/share/cards/badgeSvg'
import { ruleWidth } from '@/components/share/cards/layout'
import { fillDisc, hexToRgba, rotateAbout, svgToImage } from '@/components/share/engine/canvas'
import { displayFont, textFont } from '@/components/share/engine/fonts'
import { ellipsizeText } from '@/components/share/engine/text'
import { iconPaths } from '@/components/shell/iconPaths'
import { stampSvg } from '@/utils/stamps/stampSvg'
import { left, strokeRing, width, drawText, type BlockContext, type CardBlock } from './blockContext'
import type { SeasonBody } from './cardBody'

/** Draws the stamp of the season with the count. It is faint until it is earned. */
export function seasonHeader(
  { count, note, stamp, earned }: SeasonBody, { ctx, palette: { accent, light }, factor }: BlockContext,
): CardBlock {
  const radius = 48 * factor
  return {
    height: 2 * radius,
    async paint(top) {
      const picture = await svgToImage(stampSvg(stamp, { size: 200 }))
      const [x, y] = [left + radius, top + radius]
      strokeRing(ctx, x, y, radius - 0.75, 1, { colour: hexToRgba(accent, 0.4), line: ruleWidth(ctx) })

      ctx.save()
      ctx.globalAlpha = earned ? 1 : 0.35
      fillDisc(ctx, x, y, 42 * factor, badgeDiscColor)
      rotateAbout(ctx, x, y, -8)
      const side = 75 * factor
      ctx.drawImage(picture, x - side / 2, y - side / 2, side, side)
      ctx.restore()

      const beside = left + 2 * radius + 18 * factor
      drawText(ctx, count, beside, y + 6 * factor, { font: displayFont(51 * factor), colour: light })
      drawText(ctx, note, beside, y + 30 * factor, { font: textFont(16.5 * factor), colour: accent })
    },
  }
}

export function taskList(
  tasks: SeasonBody['tasks'], { ctx, palette: { from, accent, light }, factor, keepFree }: BlockContext,
): CardBlock {
  const [row, gap] = [30 * factor, 12 * factor]
  const indent = 42 * factor
  return {
    height: tasks.length * row + (tasks.length - 1) * gap,
    async paint(top) {
      const tick = await svgToImage(tickSvg(from))
      tasks.forEach(({ text, fraction, done }, i) => {
        const [x, y] = [left + row / 2, top + i * (row + gap) + row / 2]
        keepFree(x - row / 2, y - row / 2, row, row)
        if (done) {
          const side = 18 * factor
          fillDisc(ctx, x, y, row / 2, accent)
          ctx.drawImage(tick, x - side / 2, y - side / 2, side, side)
        } else {
          const line = 3.75 * factor
          strokeRing(ctx, x, y, 12 * factor, 1, { colour: hexToRgba(light, 0.25), line })
          if (fraction > 0) strokeRing(ctx, x, y, 12 * factor, fraction, { colour: accent, line })
        }
        const font = textFont(17.25 * factor)
        ctx.font = font
        drawText(ctx, ellipsizeText(ctx, text, width - indent), left + indent, y, {
          font, colour: light, alpha: done ? 1 : 0.8, middle: true,
        })
      })
    },
  }
}

const tickSvg = (colour: string) =>
  `<svg xmlns="http://www.w3.org/2000/svg" width="96" height="96" viewBox="0 0 24 24" fill="none" stroke="${colour}" `
  + `stroke-width="2.6" stroke-linecap="round" stroke-linejoin="round">${iconPaths.check}</svg>`

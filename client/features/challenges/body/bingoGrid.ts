import { badgeDiscColor } from '@/components/share/cards/badgeSvg'
import { roundedRectPath, rotateAbout, svgToImage, type Context } from '@/components/share/engine/canvas'
import { textFont } from '@/components/share/engine/fonts'
import { wrapTextLines } from '@/components/share/engine/text'
import { stampSvg } from '@/utils/stamps/stampSvg'
import type { BingoBody } from './cardBody'
import { left, width, write, type BodySheet, type CardBlock } from './sheet'

const gap = 6
const w = (width - 4 * gap) / 5
const promptInk = '#1A0F17'
const prints = [0, 1, 2, 3]

/** Degrees: no two neighbours are stamped alike. */
export const stampTurn = (cell: number) => 37 * cell % 30 - 18

/** A card of paper squares. Those that are done are stamped over their words. */
export function bingoGrid({ cells, stamp }: BingoBody, { ctx, factor }: BodySheet): CardBlock {
  const h = 60 * factor
  return {
    height: 5 * h + 4 * gap,
    async paint(top) {
      const stamps = await Promise.all(prints.map(seed => svgToImage(stampSvg(stamp, { size: 200, seed }))))
      cells.forEach(({ text, done }, i) => {
        const x = left + i % 5 * (w + gap)
        const y = top + Math.floor(i / 5) * (h + gap)
        ctx.save()
        roundedRectPath(ctx, x, y, w, h, 9)
        ctx.fillStyle = badgeDiscColor
        ctx.fill()
        ctx.clip()
        writePrompt(ctx, text, x + w / 2, y + h / 2, factor)
        const picture = stamps[i % stamps.length]
        if (done && picture) {
          const side = 63 * factor
          const [stampX, stampY] = [x + 1.5 + side / 2, y + 24 * factor]
          rotateAbout(ctx, stampX, stampY, stampTurn(i))
          ctx.globalAlpha = 0.55
          ctx.globalCompositeOperation = 'multiply'
          ctx.drawImage(picture, stampX - side / 2, stampY - side / 2, side, side)
        }
        ctx.restore()
      })
    },
  }
}

/** A word that is wider than its square is set smaller: in some languages there are many. */
function writePrompt(ctx: Context, text: string, x: number, middle: number, factor: number) {
  const room = w - 6
  const fontOf = (fitting: number) => textFont(11.25 * factor * fitting, 600)
  ctx.font = fontOf(1)
  const widest = Math.max(...text.split(/\s+/).map(word => ctx.measureText(word).width))
  const fitting = Math.min(1, room / widest)
  ctx.font = fontOf(fitting)
  const lines = wrapTextLines(ctx, text, room).slice(0, 3)
  lines.forEach((line, i) => {
    write(ctx, line, x, middle + (i - (lines.length - 1) / 2) * 13 * factor, {
      font: fontOf(fitting), colour: promptInk, align: 'center', middle: true,
    })
  })
}

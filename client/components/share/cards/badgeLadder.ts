import { fillDisc, hexToRgba, type Context } from '../engine/canvas'
import { displayFont, textFont } from '../engine/fonts'
import { fittingSize, drawEllipsizedText, drawStyledText } from '../engine/text'
import type { ShareThemeColors } from '../engine/themes'
import { ruleWidth } from './layout'

export interface BadgeLadderStep {
  name: string
  /** Shorter form of the name. */
  short: string
  date: string | null
  reached: boolean
  /** Whether this is the highest level that was reached. */
  newest: boolean
}

export const ladderHeight = 60

const nameFont = displayFont(25.5)

/** Draws all levels of a badge side by side, connected by a line. */
export function drawBadgeLadder(ctx: Context, steps: readonly BadgeLadderStep[], y: number, palette: ShareThemeColors) {
  const column = 324 / steps.length
  const centreOf = (index: number) => 18 + column * (index + 0.5)
  const room = column - 6
  ctx.font = nameFont
  const namesFit = steps.every(({ name }) => ctx.measureText(name).width <= room)

  const dates = steps.flatMap(({ date }) => date ?? [])
  const dateFont = textFont(fittingSize(ctx, dates, room, 15, textFont))

  const line = ruleWidth(ctx)
  ctx.beginPath()
  ctx.moveTo(centreOf(0), y + 7)
  ctx.lineTo(centreOf(steps.length - 1), y + 7)
  ctx.strokeStyle = hexToRgba(palette.accent, 0.35)
  ctx.lineWidth = line
  ctx.stroke()

  steps.forEach((step, i) => {
    const x = centreOf(i)
    ctx.save()
    ctx.globalAlpha = step.reached ? 1 : 0.5
    if (step.newest) fillDisc(ctx, x, y + 7, 11.25, hexToRgba(palette.light, 0.3))
    fillDisc(ctx, x, y + 7, 6.75, step.reached ? palette.light : palette.mid)
    if (!step.reached) {
      ctx.strokeStyle = hexToRgba(palette.accent, 0.5)
      ctx.lineWidth = line
      ctx.stroke()
    }
    drawEllipsizedText(ctx, namesFit ? step.name : step.short, x, y + 38, room, {
      font: nameFont, colour: palette.light,
    })
    if (step.date) drawStyledText(ctx, step.date, x, y + 58, { font: dateFont, colour: palette.accent })
    ctx.restore()
  })
}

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
const left = 18
const totalWidth = 324
const lineY = 7

/** Draws all levels of a badge side by side, connected by a line. */
export function drawBadgeLadder(ctx: Context, steps: readonly BadgeLadderStep[], y: number, palette: ShareThemeColors) {
  const columnWidth = totalWidth / steps.length
  const centreOf = (index: number) => left + columnWidth * (index + 0.5)
  const textWidth = columnWidth - 6
  ctx.font = nameFont
  const namesFit = steps.every(({ name }) => ctx.measureText(name).width <= textWidth)

  const dates = steps.flatMap(({ date }) => date ?? [])
  const dateFont = textFont(fittingSize(ctx, dates, textWidth, 15, textFont))

  ctx.beginPath()
  ctx.moveTo(centreOf(0), y + lineY)
  ctx.lineTo(centreOf(steps.length - 1), y + lineY)
  ctx.strokeStyle = hexToRgba(palette.accent, 0.35)
  ctx.lineWidth = ruleWidth(ctx)
  ctx.stroke()

  steps.forEach((step, i) => {
    const x = centreOf(i)
    ctx.save()
    ctx.globalAlpha = step.reached ? 1 : 0.5
    drawDot(ctx, step, x, y + lineY, palette)
    const name = namesFit ? step.name : step.short
    drawEllipsizedText(ctx, name, x, y + 38, textWidth, { font: nameFont, colour: palette.light })
    if (step.date) drawStyledText(ctx, step.date, x, y + 58, { font: dateFont, colour: palette.accent })
    ctx.restore()
  })
}

function drawDot(ctx: Context, { newest, reached }: BadgeLadderStep, x: number, y: number, palette: ShareThemeColors) {
  if (newest) fillDisc(ctx, x, y, 11.25, hexToRgba(palette.light, 0.3))
  fillDisc(ctx, x, y, 6.75, reached ? palette.light : palette.mid)
  if (reached) return
  ctx.strokeStyle = hexToRgba(palette.accent, 0.5)
  ctx.lineWidth = ruleWidth(ctx)
  ctx.stroke()
}

/*
 * Draws the levels of a badge in equal columns, with a dot, a name and an optional date in each,
 * on a connecting line. Choices that concern the whole row, such as long or short names and the
 * size of the dates, are made before the loop, so that the columns look alike.
 */
import { drawHorizontalLine, fillDisc, hexToRgba, type Context } from '../engine/canvas'
import { displayFont, textFont } from '../engine/fonts'
import { fittingFontSize, drawEllipsizedText, drawStyledText } from '../engine/text'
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

/**
 * Callers reserve this height. It has to include the baseline of the dates at 58.
 */
export const ladderHeight = 60

const left = 18
const totalWidth = 324
const columnGap = 6
const lineY = 7
const dotRadius = 6.75
const haloRadius = 11.25
const nameLayout = { font: displayFont(25.5), baseline: 38 }
const dateLayout = { maxSize: 15, baseline: 58 }

/** Draws all levels of a badge side by side, connected by a line. */
export function drawBadgeLadder(ctx: Context, steps: readonly BadgeLadderStep[], y: number, palette: ShareThemeColors) {
  // Needs at least one step. Four steps give columns of 81 with centres at 58.5, 139.5, 220.5 and
  // 301.5, and 75 units for text.
  const columnWidth = totalWidth / steps.length
  const centreOf = (index: number) => left + columnWidth * (index + 0.5)
  const textWidth = columnWidth - columnGap
  ctx.font = nameLayout.font
  // A single name that is too wide switches the whole row to short names.
  const namesFit = steps.every(({ name }) => ctx.measureText(name).width <= textWidth)

  const dates = steps.flatMap(({ date }) => date ?? [])
  const dateFont = textFont(fittingFontSize(ctx, dates, textWidth, dateLayout.maxSize, textFont))

  const lineColour = hexToRgba(palette.accent, 0.35)
  // Drawn before the dots, so that they lie on top of the line.
  drawHorizontalLine(ctx, centreOf(0), centreOf(steps.length - 1), y + lineY, lineColour, ruleWidth(ctx))
  steps.forEach((step, i) => {
    const x = centreOf(i)
    ctx.save()
    // Multiplies with the opacity of the colours: the outline of an unreached dot ends up at 0.25.
    ctx.globalAlpha = step.reached ? 1 : 0.5
    drawDot(ctx, step, x, y + lineY, palette)
    const name = namesFit ? step.name : step.short
    const nameStyle = { font: nameLayout.font, colour: palette.light }
    drawEllipsizedText(ctx, name, x, y + nameLayout.baseline, textWidth, nameStyle)
    const dateStyle = { font: dateFont, colour: palette.accent }
    if (step.date) drawStyledText(ctx, step.date, x, y + dateLayout.baseline, dateStyle)
    ctx.restore()
  })
}

function drawDot(ctx: Context, { newest, reached }: BadgeLadderStep, x: number, y: number, palette: ShareThemeColors) {
  if (newest) fillDisc(ctx, x, y, haloRadius, hexToRgba(palette.light, 0.3))
  fillDisc(ctx, x, y, dotRadius, reached ? palette.light : palette.mid)
  if (reached) return
  ctx.strokeStyle = hexToRgba(palette.accent, 0.5)
  ctx.lineWidth = ruleWidth(ctx)
  // Outlines the circle that fillDisc has just drawn, so no other path may come in between.
  ctx.stroke()
}

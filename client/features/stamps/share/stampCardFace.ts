import type { DayStamp, Month } from '@contract/records'
import { roundedRectPath, type Context } from '@/components/share/engine/canvas'
import { displayFont, textFont } from '@/components/share/engine/fonts'
import { fittingSize, wrapTextLines, drawStyledText } from '@/components/share/engine/text'
import { dayStampKind, hasStamp, stampJitter, stampMonthGrid } from '@/utils/stamps/stampDays'
import { drawStampImage } from './drawStamp'
import { cardHeight, cardWidth, weekRowCount } from './stampCardLayout'
import { paintStampPaper, paperColours } from './stampPaper'

export interface StampCardFace {
  month: Month
  /** Name of the month and year. */
  monthTitle: string
  days: readonly DayStamp[]
  /** Design of the large stamp. */
  bigKind: string
  labels: {
    paperTitle: string
    paperSub: string
    /** Monday first. */
    weekdays: readonly string[]
    /** Text around the large stamp. */
    ringTop: string
    bigName: string
  }
}

/** Frame on the card. */
const box = { x: 12, y: 14, w: cardWidth - 24 }

/** Centre of a day's circle. Cells are numbered from 0. */
function placeOf(cell: number) {
  const column = (box.w - 12) / 7
  return { x: box.x + 6 + column * (cell % 7 + 0.5), y: box.y + 139 + 46 * Math.floor(cell / 7) }
}

/** Draws the paper card with the stamps of a month, in units of the card. */
export async function drawStampCardFace(ctx: Context, face: StampCardFace) {
  const height = cardHeight(weekRowCount(face.month))
  paintStampPaper(ctx, cardWidth, height)
  roundedRectPath(ctx, box.x, box.y, box.w, height - 2 * box.y, 4)
  ctx.lineWidth = 1.5
  ctx.strokeStyle = paperColours.line
  ctx.stroke()

  writeHead(ctx, face)
  drawDays(ctx, face)
  await drawStampImage(ctx, {
    kind: face.bigKind, x: box.x + box.w - 50, y: box.y + 50, size: 92, rotate: -6,
    large: true, top: face.labels.ringTop, name: face.labels.bigName, seed: 1,
  })
  await drawStamps(ctx, face)
}

function writeHead(ctx: Context, { monthTitle, labels }: StampCardFace) {
  const colour = paperColours.text
  const left = box.x + 12
  ctx.textAlign = 'left'
  ctx.textBaseline = 'top'
  drawStyledText(ctx, labels.paperTitle, left, box.y + 11, { font: textFont(11, 600), colour })
  const titleSize = fittingSize(ctx, [monthTitle], 220, 30, displayFont) // The title ends before the large stamp.
  drawStyledText(ctx, monthTitle, left, box.y + 26, { font: displayFont(titleSize), colour })

  const font = textFont(12, 600)
  ctx.font = font
  wrapTextLines(ctx, labels.paperSub, 200).forEach((line, row) => {
    drawStyledText(ctx, line, left, box.y + 58 + 16 * row, { font, colour })
  })

  ctx.textAlign = 'center'
  labels.weekdays.forEach((weekday, column) => {
    drawStyledText(ctx, weekday, placeOf(column).x, box.y + 96, { font: textFont(11, 600), colour })
  })
}

function drawDays(ctx: Context, { month }: StampCardFace) {
  ctx.save()
  ctx.textBaseline = 'middle'
  ctx.lineWidth = 1.5
  ctx.strokeStyle = paperColours.line
  ctx.setLineDash([3, 2.5])
  stampMonthGrid(month).forEach(({ day }, cell) => {
    if (!day) return
    const { x, y } = placeOf(cell)
    ctx.beginPath()
    ctx.arc(x, y, 19.25, 0, 2 * Math.PI)
    ctx.stroke()
    drawStyledText(ctx, String(day), x, y, { font: textFont(12, 600), colour: paperColours.day })
  })
  ctx.restore()
}

async function drawStamps(ctx: Context, { month, days }: StampCardFace) {
  const stamped = new Map(days.filter(hasStamp).map(day => [day.date, day]))
  for (const [cell, { date }] of stampMonthGrid(month).entries()) {
    const day = date && stamped.get(date)
    if (!day) continue
    const { x, y } = placeOf(cell)
    const { dx, dy, rotate, seed, opacity } = stampJitter(day.date)
    await drawStampImage(ctx, {
      kind: dayStampKind(day), x: x + dx, y: y + dy, size: 44, rotate, seed,
      alpha: day.state === 'freeze' ? 0.8 : opacity,
    })
  }
}

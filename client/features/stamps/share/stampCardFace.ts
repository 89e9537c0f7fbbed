/*
 * Draws the face of a stamp card in card units, from the paper upwards: frame, titles, weekday
 * names, dashed day circles with numbers, and finally the stamps. The order matters, because
 * stamps are multiplied with what is already below them. Circles, weekday names and small stamps
 * take their positions from the same grid function, so they stay aligned. Text alignment set by
 * one step also carries over to the next.
 */
import type { DayStamp, Month } from '@contract/records'
import { roundedRectPath, type Context } from '@/components/share/engine/canvas'
import { displayFont, textFont } from '@/components/share/engine/fonts'
import { fittingFontSize, wrapTextLines, drawStyledText } from '@/components/share/engine/text'
import { dayStampKind, hasStamp, stampJitter, stampMonthGrid } from '@/utils/stamps/stampDays'
import { drawStampImage } from './drawStamp'
import { cardHeight, cardWidth, weekHeight, weekRowCount } from './stampCardLayout'
import { paintStampPaper, paperColours } from './stampPaper'

export interface StampCardFace {
  month: Month
  monthTitle: string
  days: readonly DayStamp[]
  /** Design of the large stamp. */
  bigKind: string
  labels: {
    paperTitle: string
    paperSub: string
    /** Monday first. */
    weekdays: readonly string[]
    /** Texts in the ring of the large stamp. */
    ringTop: string
    bigName: string
  }
}

/** Position and width of the frame that is printed on the card. */
const frame = { x: 12, y: 14, w: cardWidth - 24 }
/**
 * The diameter of 38.5 leaves 7.5 between circles whose centres are 46 apart, and a stamp of size
 * 44 covers its circle.
 */
const circleRadius = 19.25
/** Distances from the top of the frame. */
const offsets = { paperTitle: 11, monthTitle: 26, paperSub: 58, largeStamp: 50, weekdays: 96, firstWeek: 139 }

/** Centre of a day's circle. Cells are numbered from 0. */
function dayCentre(cell: number) {
  // Each column is (334 - 12) / 7 = 46 wide, the same as the height of a week, so the grid is
  // square. Cell 10 is in week 1, weekday 3: x = 12 + 6 + 46 * 3.5 = 179 and y = 14 + 139 + 46 =
  // 199.
  const [week, weekday] = [Math.floor(cell / 7), cell % 7]
  const padding = 6
  const columnWidth = (frame.w - 2 * padding) / 7
  return { x: frame.x + padding + columnWidth * (weekday + 0.5), y: frame.y + offsets.firstWeek + weekHeight * week }
}

/** Draws the paper card with the stamps of a month. Lengths are in units of the card, which the canvas scales. */
export async function drawStampCardFace(ctx: Context, face: StampCardFace) {
  const height = cardHeight(weekRowCount(face.month))
  paintStampPaper(ctx, cardWidth, height)
  roundedRectPath(ctx, frame.x, frame.y, frame.w, height - 2 * frame.y, 4)
  ctx.lineWidth = 1.5
  ctx.strokeStyle = paperColours.line
  ctx.stroke()

  drawTitle(ctx, face)
  drawWeekdays(ctx, face)
  drawDays(ctx, face)
  const { bigKind: largeStampKind, labels: { ringTop, bigName: largeStampName } } = face
  // The centre is at (296, 64), so before rotation the stamp spans 250 to 342 across. The fixed
  // seed does not depend on the month.
  await drawStampImage(ctx, {
    kind: largeStampKind, x: frame.x + frame.w - 50, y: frame.y + offsets.largeStamp, size: 92, rotate: -6,
    large: true, top: ringTop, name: largeStampName, seed: 1,
  })
  await drawStamps(ctx, face)
}

function drawTitle(ctx: Context, { monthTitle, labels }: StampCardFace) {
  const colour = paperColours.text
  const left = frame.x + 12
  ctx.textAlign = 'left'
  ctx.textBaseline = 'top'
  drawStyledText(ctx, labels.paperTitle, left, frame.y + offsets.paperTitle, { font: textFont(11, 600), colour })
  // The title starts at 24 and so ends by 244, just left of the large stamp at 250.
  const widthBesideStamp = 220
  const titleSize = fittingFontSize(ctx, [monthTitle], widthBesideStamp, 30, displayFont)
  drawStyledText(ctx, monthTitle, left, frame.y + offsets.monthTitle, { font: displayFont(titleSize), colour })

  const font = textFont(12, 600)
  const [maxLineWidth, lineHeight] = [200, 16]
  // The wrapping function receives no font, so the font must be set on the canvas before it
  // measures the words.
  ctx.font = font
  wrapTextLines(ctx, labels.paperSub, maxLineWidth).forEach((line, lineIndex) => {
    drawStyledText(ctx, line, left, frame.y + offsets.paperSub + lineHeight * lineIndex, { font, colour })
  })
}

function drawWeekdays(ctx: Context, { labels }: StampCardFace) {
  ctx.textAlign = 'center'
  ctx.textBaseline = 'top'
  const style = { font: textFont(11, 600), colour: paperColours.text }
  labels.weekdays.forEach((name, weekday) => {
    drawStyledText(ctx, name, dayCentre(weekday).x, frame.y + offsets.weekdays, style)
  })
}

/**
 * The numbers are centred horizontally by the alignment that drawWeekdays leaves behind, so this
 * must run after it. The restore removes the dashes, which would otherwise affect later strokes.
 */
function drawDays(ctx: Context, { month }: StampCardFace) {
  ctx.save()
  ctx.textBaseline = 'middle'
  ctx.lineWidth = 1.5
  ctx.strokeStyle = paperColours.line
  ctx.setLineDash([3, 2.5])
  stampMonthGrid(month).forEach(({ day }, cell) => {
    // Cells that only fill up a week have no day and stay blank.
    if (!day) return
    const { x, y } = dayCentre(cell)
    ctx.beginPath()
    ctx.arc(x, y, circleRadius, 0, 2 * Math.PI)
    ctx.stroke()
    drawStyledText(ctx, String(day), x, y, { font: textFont(12, 600), colour: paperColours.day })
  })
  ctx.restore()
}

async function drawStamps(ctx: Context, { month, days }: StampCardFace) {
  // If two stamps had the same date, the later one in the list would win.
  const stampsByDate = new Map(days.filter(hasStamp).map(stamp => [stamp.date, stamp]))
  for (const [cell, { date }] of stampMonthGrid(month).entries()) {
    const stamp = date && stampsByDate.get(date)
    if (!stamp) continue
    const { x, y } = dayCentre(cell)
    // The shift, angle, seed and opacity are derived from the date. A frozen day keeps all of
    // these but the opacity, which is fixed at 0.8.
    const { dx, dy, rotate, seed, opacity } = stampJitter(stamp.date)
    const isDayOff = stamp.state === 'freeze'
    await drawStampImage(ctx, {
      kind: dayStampKind(stamp), x: x + dx, y: y + dy, size: 44, rotate, seed, alpha: isDayOff ? 0.8 : opacity,
    })
  }
}

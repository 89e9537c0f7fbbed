/*
 * Paints the blank paper of a stamp card: a filled, rounded area with two faint sets of slanted
 * lines, then an edge. It also holds the colours that the rest of the card shares.
 */
import { roundedRectPath, type Context } from '@/components/share/engine/canvas'

export const paperColours = { paper: '#F4E8D2', edge: '#DCC9A6', line: '#BFA882', text: '#3A2A1E', day: '#8A7355' }

const cornerRadius = 8

/** Draws paper with a fine grain, in units of the card. */
export function paintStampPaper(ctx: Context, width: number, height: number) {
  ctx.save()
  roundedRectPath(ctx, 0, 0, width, height, cornerRadius)
  // The clip keeps the grain, whose lines run past the paper, inside the rounded corners.
  ctx.clip()
  ctx.fillStyle = paperColours.paper
  ctx.fillRect(0, 0, width, height)
  drawHorizontalGrain(ctx, width, height)
  drawVerticalGrain(ctx, width, height)
  ctx.restore()

  // Inset by half a unit, the edge line of width 1 lies fully within the card.
  roundedRectPath(ctx, 0.5, 0.5, width - 1, height - 1, cornerRadius)
  ctx.lineWidth = 1
  ctx.strokeStyle = paperColours.edge
  ctx.stroke()
}

const slopeOfAngle = (degrees: number) => Math.tan(degrees * Math.PI / 180)

function drawHorizontalGrain(ctx: Context, width: number, height: number) {
  const lineSpacing = 7
  const angleDegrees = 7
  const lineDrop = slopeOfAngle(angleDegrees) * width
  // Lines fall by about 44 over a width of 358, so those that reach the top right corner must
  // start above the paper.
  const [startAbovePaper, endBelowPaper] = [-width, height + width]
  ctx.beginPath()
  for (let y = startAbovePaper; y < endBelowPaper; y += lineSpacing) {
    ctx.moveTo(0, y)
    ctx.lineTo(width, y + lineDrop)
  }
  ctx.lineWidth = 2
  ctx.strokeStyle = 'rgba(120,90,50,0.05)'
  ctx.stroke()
}

function drawVerticalGrain(ctx: Context, width: number, height: number) {
  const lineSpacing = 9
  const angleDegrees = 6
  const lineShift = slopeOfAngle(angleDegrees) * height
  ctx.beginPath()
  for (let x = 0; x < width; x += lineSpacing) {
    ctx.moveTo(x, 0)
    ctx.lineTo(x + lineShift, height)
  }
  ctx.lineWidth = 1
  ctx.strokeStyle = 'rgba(120,90,50,0.035)'
  ctx.stroke()
}

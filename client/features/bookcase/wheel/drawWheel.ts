import { isColour } from '@contract/colours'
import type { Colour, UserBook } from '@contract/records'
import { coverStyleForTitle } from '@/utils/covers/titleCover'

export const wheelSize = 300

const centre = wheelSize / 2
const rimRadius = 146
const radius = 140
const rimColour = '#46233F'
const lineColour = 'rgb(70 35 63 / 35%)'
/** Maximum number of slices with lines between them. With many more, the lines would hide the colours. */
const maxLines = 60
/** Overlap of slices in radians, which avoids gaps between them. */
const overlap = 0.002

/** Colour that the reader has chosen for the book, or that of its cover. */
export function wheelSegmentColour({ coverColor, book }: UserBook): Colour {
  return isColour(coverColor) ? coverColor : book.coverTint || coverStyleForTitle(book.title).bg
}

/** Draws a slice for each colour, clockwise from the top, in a square of `wheelSize`. */
export function drawWheel(context: CanvasRenderingContext2D, colours: readonly string[], scale: number) {
  context.setTransform(scale, 0, 0, scale, 0, 0)
  context.clearRect(0, 0, wheelSize, wheelSize)
  context.fillStyle = rimColour
  context.beginPath()
  context.arc(centre, centre, rimRadius, 0, 2 * Math.PI)
  context.fill()
  if (!colours.length) return

  const sliceAngle = 2 * Math.PI / colours.length
  const startAngles = colours.map((_, index) => index * sliceAngle - Math.PI / 2)
  drawSlices(context, colours, startAngles, sliceAngle)
  if (colours.length <= maxLines) drawLines(context, startAngles)
}

function drawSlices(
  context: CanvasRenderingContext2D, colours: readonly string[], startAngles: number[], sliceAngle: number,
) {
  // Limit the overlap, so that thin slices don't hide each other.
  const sliceOverlap = colours.length > 1 ? Math.min(overlap, sliceAngle / 5) : 0
  startAngles.forEach((startAngle, index) => {
    context.fillStyle = colours[index] as string
    context.beginPath()
    context.moveTo(centre, centre)
    context.arc(centre, centre, radius, startAngle, startAngle + sliceAngle + sliceOverlap)
    context.fill()
  })
}

function drawLines(context: CanvasRenderingContext2D, startAngles: number[]) {
  context.strokeStyle = lineColour
  context.lineWidth = 1
  context.beginPath()
  for (const angle of startAngles) {
    context.moveTo(centre, centre)
    context.lineTo(centre + radius * Math.cos(angle), centre + radius * Math.sin(angle))
  }
  context.stroke()
}

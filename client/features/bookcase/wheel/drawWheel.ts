import { isColour } from '@contract/colours'
import type { Colour, UserBook } from '@contract/records'
import { coverStyleForTitle } from '@/utils/covers/titleCover'

export const wheelSize = 300

const centre = wheelSize / 2
const rimRadius = 146
const radius = 140
const rim = '#46233F'
const line = 'rgb(70 35 63 / 35%)'
/** Maximum number of slices with lines between them. */
const mostLines = 60
/** Overlap of slices in radians, which avoids gaps between them. */
const overlap = 0.002

/** Colour that the reader has chosen for the book, or that of its cover. */
export function wheelSegmentColour({ coverColor, book }: UserBook): Colour {
  return isColour(coverColor) ? coverColor : book.coverTint || coverStyleForTitle(book.title).bg
}

/** Draws a slice for each colour, clockwise from the top, in a square of 300. */
export function drawWheel(canvas: CanvasRenderingContext2D, colours: readonly string[], scale: number) {
  canvas.setTransform(scale, 0, 0, scale, 0, 0)
  canvas.clearRect(0, 0, wheelSize, wheelSize)
  canvas.fillStyle = rim
  canvas.beginPath()
  canvas.arc(centre, centre, rimRadius, 0, 2 * Math.PI)
  canvas.fill()
  if (!colours.length) return

  const slice = 2 * Math.PI / colours.length
  const startOf = (index: number) => index * slice - Math.PI / 2
  // Limit the overlap, so that thin slices don't hide each other.
  const widening = colours.length > 1 ? Math.min(overlap, slice / 5) : 0

  colours.forEach((colour, index) => {
    canvas.fillStyle = colour
    canvas.beginPath()
    canvas.moveTo(centre, centre)
    canvas.arc(centre, centre, radius, startOf(index), startOf(index + 1) + widening)
    canvas.fill()
  })
  if (colours.length > mostLines) return

  canvas.strokeStyle = line
  canvas.lineWidth = 1
  canvas.beginPath()
  colours.forEach((_, index) => {
    canvas.moveTo(centre, centre)
    canvas.lineTo(centre + radius * Math.cos(startOf(index)), centre + radius * Math.sin(startOf(index)))
  })
  canvas.stroke()
}

import { isColour } from '@contract/colours'
import type { Colour, UserBook } from '@contract/records'
import { coverStyleForTitle } from '@/utils/covers/titleCover'

export const wheelSize = 300

const centre = wheelSize / 2
const rimRadius = 146
const radius = 140
const rim = '#46233F'
const line = 'rgb(70 35 63 / 35%)'
/** With more slices the lines between them would be all that one sees. */
const mostLines = 60
/** In radians: slices lie a little over one another, so that no gap shines through. */
const overlap = 0.002

/** The colour that the reader gave the book, else that of its cover. */
export function wheelSegmentColour({ coverColor, book }: UserBook): Colour {
  return isColour(coverColor) ? coverColor : book.coverTint || coverStyleForTitle(book.title).bg
}

/** Paints a slice for each colour, clockwise from the top, in a square of 300. */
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
  // The last slice lies over the first one: of thousands it must not hide it.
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
